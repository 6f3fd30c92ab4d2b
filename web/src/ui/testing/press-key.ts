/** Presses a key at a moment of the test's own. Answers whether it was let through. */
export function pressKey(target: Element, key: string, atMs: number, more?: KeyboardEventInit) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })
  Object.defineProperty(event, 'timeStamp', { value: atMs })
  return target.dispatchEvent(event)
}
