import type { App } from 'electron'

/**
 * For developers: a right-click in an outside page opens the developer tools at that place. The
 * console's own pages are never affected.
 */
export function openDebugWindows(app: App): void {
  app.on('web-contents-created', (_created, contents) => {
    contents.on('context-menu', (_event, { x, y }) => {
      if (contents.isDestroyed() || !contents.getURL().startsWith('https://')) return
      contents.openDevTools({ mode: 'detach' })
      contents.inspectElement(x, y)
    })
  })
}
