interface PickerObserver {
  stop(): void
  /** A native click travels apart from the host's calls, and may come after the one that follows it. */
  stopAfterClick(): Promise<void>
  /** Only once stopped, and only when exactly one file input was clicked. */
  input(): HTMLInputElement | undefined
}

/**
 * Some editors create a file input when their button is clicked, click it and remove it again at once.
 * Given that button in the page's own world, this notes which input it was. Only the host holds
 * what it answers; the page gets no new global.
 */
export default function observePickerClick(
  control: Element,
  lifetimeMs: number,
): PickerObserver | undefined {
  const { ownerDocument } = control
  const inputs = ownerDocument.defaultView?.HTMLInputElement.prototype
  if (!inputs) return undefined
  const saved = Object.getOwnPropertyDescriptor(inputs, 'click')
  const click: unknown = Reflect.get(inputs, 'click')
  if (saved?.configurable === false || typeof click !== 'function') return undefined

  const clicked: HTMLInputElement[] = []
  let active = false
  let stopped = false
  let nextTask: ReturnType<typeof setTimeout> | undefined
  let endWait!: () => void
  const waited = new Promise<void>((resolve) => {
    endWait = resolve
  })

  function observedClick(this: HTMLInputElement, ...values: unknown[]): unknown {
    if (active && this.ownerDocument === ownerDocument && this.type === 'file') clicked.push(this)
    return Reflect.apply(click as () => void, this, values)
  }

  // Comes before the page's own handlers of the click, and lasts until they have all run.
  const activate = (): void => {
    active = true
    clearTimeout(nextTask)
    nextTask = setTimeout(() => {
      active = false
      endWait()
    })
  }

  const stop = (): void => {
    if (stopped) return
    stopped = true
    active = false
    endWait()
    clearTimeout(nextTask)
    clearTimeout(lifetime)
    control.removeEventListener('click', activate, true)
    // What the page has put there since is the page's.
    if (Object.getOwnPropertyDescriptor(inputs, 'click')?.value !== observedClick) return
    if (saved) Object.defineProperty(inputs, 'click', saved)
    else Reflect.deleteProperty(inputs, 'click')
  }

  Object.defineProperty(inputs, 'click', {
    value: observedClick,
    configurable: true,
    writable: true,
  })
  control.addEventListener('click', activate, true)
  const lifetime = setTimeout(stop, lifetimeMs)
  return {
    stop,
    // Without a click, the end of its lifetime ends the wait.
    stopAfterClick: () => waited.then(stop),
    input: () => (stopped && clicked.length === 1 ? clicked[0] : undefined),
  }
}
