/*
 * Loads a plain data page in a hidden window and prints, for two sets of screenshot options, the
 * length of the capture and the result of an animation frame, or undefined where three seconds
 * pass first.
 */
import { test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import { BrowserWindow } from 'electron'
test('x', async () => {
  const w = new BrowserWindow({ show: false, width: 640, height: 400 }); const { webContents } = w
  await w.loadURL('data:text/html,<body style="margin: 0; background: rgb(10, 20, 30)">')
  await setTimeout(500)
  for (const f of [{}, { optimizeForSpeed: true }]) {
  const page = await (webContents as any).ready
  console.log(await Promise.race([setTimeout(3000), page.send('Page.captureScreenshot', f).then((r: any) => r.data.length)]))
  console.log(await Promise.race([setTimeout(3000), page.send('Runtime.evaluate', {expression: 'new Promise(r => requestAnimationFrame(() => r(5)))', awaitPromise: true}).then((r: any) => r.result)]))
  }
  w.destroy()
})
