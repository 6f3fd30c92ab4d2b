/**
 * What `import … from 'electron'` means when the client runs on plain Node and the system's
 * Chromium. Importing starts nothing: the browser comes with `app.whenReady()`.
 */
import { versions } from './versions.ts'
import { prepareEngine } from './engine.ts'
import { startGate } from './gate.ts'
import { schemeServer } from './scheme.ts'
import { readDisplays } from './screen.ts'
import { watchTargets } from './targets.ts'

Object.defineProperties(process.versions, Object.getOwnPropertyDescriptors(versions))

prepareEngine({
  hostRule: async () => `MAP *.vyr.localhost:80 127.0.0.1:${(await schemeServer()).port}`,
  watch: async (browser) => {
    await readDisplays(browser)
    await Promise.all([startGate(browser), watchTargets(browser)])
  },
})

export { app } from './app.ts'
export { BrowserWindowStandIn as BrowserWindow } from './browser-window.ts'
export { clipboard, nativeTheme, powerMonitor } from './desktop.ts'
export { dialog } from './dialog.ts'
export { ipcMain } from './ipc.ts'
export { Menu, MenuItem } from './menu.ts'
export { nativeImage } from './native-image.ts'
export { net } from './net.ts'
export { safeStorage } from './safe-storage.ts'
export { screen } from './screen.ts'
export { protocol } from './scheme.ts'
export { session } from './session.ts'
export { shell } from './shell.ts'
export { webContents } from './web-contents.ts'
