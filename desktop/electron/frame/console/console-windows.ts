import { BrowserWindow, type WebContents } from 'electron'

/** One of the windows whose page contents have these ids. */
export function findConsoleWindow(ids: ReadonlySet<number>): Electron.BrowserWindow | undefined {
  return BrowserWindow.getAllWindows().find(({ webContents }) => ids.has(webContents.id))
}

/** The page for which a command of the service has come. */
export function resolveSender(windowId: number): WebContents | undefined {
  return findConsoleWindow(new Set([windowId]))?.webContents
}
