/**
 * Runs the jobs of one key one after another, in the order of their arrival; different keys don't
 * wait for each other. A failed job doesn't stop the next one.
 */
export class KeyedChain {
  private readonly tails = new Map<string, Promise<unknown>>()

  run<T>(key: string, job: () => Promise<T>): Promise<T> {
    const previous = this.tails.get(key)
    const result = previous ? previous.then(job) : Promise.resolve().then(job)
    const tail = result
      .catch(() => {})
      .then(() => {
        // An idle chain leaves no entry, so that busy() and drain() see only real work.
        if (this.tails.get(key) === tail) this.tails.delete(key)
      })
    this.tails.set(key, tail)
    return result
  }

  busy(key?: string): boolean {
    return key === undefined ? this.tails.size > 0 : this.tails.has(key)
  }

  /** Waits until nothing runs any more under keys that begin so, also jobs that arrive meanwhile. */
  async drain(prefix = ''): Promise<void> {
    for (;;) {
      const running = [...this.tails].filter(([key]) => key.startsWith(prefix))
      if (running.length === 0) return
      await Promise.all(running.map(([, tail]) => tail))
    }
  }
}
