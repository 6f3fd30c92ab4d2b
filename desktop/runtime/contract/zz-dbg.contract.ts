import { test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import { BrowserWindow } from 'electron'
test('x', async () => {
  const w = new BrowserWindow({ show: false, width: 640, height: 400 }); const { webContents } = w
  console.log('load', await Promise.race([setTimeout(2000), w.loadURL('data:text/html,<body style="margin: 0; background: rgb(10, 20, 30)">').then(() => 'loaded', String)]))
  console.log(await Promise.race([setTimeout(1000), webContents.executeJavaScript('[innerWidth, innerHeight, document.visibilityState, document.hasFocus()]')]))
  console.log(await Promise.race([setTimeout(3000), webContents.capturePage()]))
  w.destroy()
})
