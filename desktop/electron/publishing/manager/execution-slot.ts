interface Waiter {
  key: string
  signal: AbortSignal
  pass: () => void
}

/**
 * The right to send input to a platform's page. There is one keyboard focus, so one task of the whole
 * host holds it at a time; tasks get it in the order of their asking.
 */
export class PublishingExecutionSlot {
  private owner: string | undefined
  private readonly waiters = new Set<Waiter>()

  /** Passes at once for the holder. Rejects with the signal's reason when that aborts first. */
  async acquire(key: string, signal: AbortSignal): Promise<void> {
    signal.throwIfAborted()
    this.owner ??= key
    if (this.owner === key) return
    await new Promise<void>((resolve, reject) => {
      const leave = (): void => {
        this.waiters.delete(waiter)
        reject(signal.reason as Error)
      }
      const pass = (): void => {
        signal.removeEventListener('abort', leave)
        resolve()
      }
      const waiter = { key, signal, pass }
      this.waiters.add(waiter)
      signal.addEventListener('abort', leave, { once: true })
    })
  }

  /** Does nothing unless the key holds the slot, however often it has asked for it. */
  release(key: string): void {
    if (this.owner !== key) return
    // Another listener of a signal may release the slot before its waiter has heard of the abort.
    const waiting = [...this.waiters].filter(({ signal }) => !signal.aborted)
    this.owner = waiting[0]?.key
    for (const waiter of waiting.filter((next) => next.key === this.owner)) {
      this.waiters.delete(waiter)
      waiter.pass()
    }
  }
}
