import type { BrowserWindow } from 'electron'

/** The windows that ask for their user now, with the listener that ends it. */
const calling = new WeakMap<BrowserWindow, () => void>()

/**
 * Shows a window above the others and asks for its user. The keyboard stays where it is: an Enter that
 * was meant for another program could press a button of the page.
 */
export function callUser(window: BrowserWindow): void {
  if (window.isFocused()) return
  window.showInactive()
  window.moveTop()
  window.flashFrame(true)
  if (calling.has(window)) return
  const answered = () => stopCalling(window)
  calling.set(window, answered)
  window.once('focus', answered)
}

/** The user has come, or isn't needed any more. */
export function stopCalling(window: BrowserWindow): void {
  const answered = calling.get(window)
  if (!answered) return
  calling.delete(window)
  if (window.isDestroyed()) return
  window.off('focus', answered)
  window.flashFrame(false)
}
