import type { BrowserWindow, WebContents } from 'electron'

export type PageWindow = Pick<BrowserWindow, 'destroy' | 'isDestroyed' | 'on' | 'webContents'>

/** The browser itself waits without end for a page that hangs, as long as our debugger is attached to it. */
const LEAVING_LIMIT_MS = 5000

/**
 * Lets a window close once its user has asked for it: a platform's page may object, for unsaved content,
 * but the browser would ask nobody and simply keep the window. Wherever else the page would be left, its
 * objection stands.
 */
export function bindPlatformWindowClose(window: PageWindow): void {
  let closing = false
  window.on('close', (event) => {
    closing = true
    const end = () => {
      if (!event.defaultPrevented && !window.isDestroyed()) window.destroy()
    }
    setTimeout(end, LEAVING_LIMIT_MS).unref()
  })
  window.webContents.on('will-prevent-unload', (event) => {
    if (closing) event.preventDefault()
  })
}

/** Tells of every window that a page opens, and of theirs to any depth. */
export function followPopups(page: WebContents, opened: (popup: PageWindow) => void): void {
  page.on('did-create-window', (popup) => {
    opened(popup)
    followPopups(popup.webContents, opened)
  })
}
