import type { BrowserWindow } from 'electron'

/**
 * Shows a window above the others and asks for its user. The keyboard stays where it is: an Enter that
 * was meant for another program could press a button of the page.
 */
export function callUser(window: BrowserWindow): void {
  if (window.isFocused()) return
  window.showInactive()
  window.moveTop()
  window.flashFrame(true)
  window.once('focus', () => window.flashFrame(false))
}
