/**
 * What `import … from 'electron'` means when the client runs on plain Node and the system's
 * Chromium. Importing starts nothing: the browser comes with `app.whenReady()`.
 */
import { versions } from './versions.ts'
import { watchForFaults } from './app/uncaught.ts'
import { prepareEngine } from './chromium/engine.ts'
import { startGate } from './session/gate.ts'
import { schemeServer } from './session/scheme.ts'
import { readDisplays } from './system/screen.ts'
import { watchTargets } from './chromium/targets.ts'

Object.defineProperties(process.versions, Object.getOwnPropertyDescriptors(versions))

watchForFaults()
prepareEngine({
  hostRule: async () => `MAP *.vyr.localhost:80 127.0.0.1:${(await schemeServer()).port}`,
  watch: async (browser) => {
    await readDisplays(browser)
    await Promise.all([startGate(browser), watchTargets(browser)])
  },
})

export { app } from './app/app.ts'
export { BrowserWindowStandIn as BrowserWindow } from './windows/browser-window.ts'
export { clipboard, nativeTheme, powerMonitor } from './system/desktop.ts'
export { dialog } from './system/dialog.ts'
export { ipcMain } from './windows/ipc.ts'
export { Menu, MenuItem } from './system/menu.ts'
export { nativeImage } from './system/native-image.ts'
export { net } from './net/net.ts'
export { safeStorage } from './system/safe-storage.ts'
export { screen } from './system/screen.ts'
export { protocol } from './session/scheme.ts'
export { session } from './session/session.ts'
export { shell } from './system/shell.ts'
export { webContents } from './windows/web-contents.ts'

/** Not Electron's: tests say with it what else happens there. */
export { desktop } from './system/desktop-focus.ts'
