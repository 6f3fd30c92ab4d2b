import type { ProtocolSession } from '../chromium/browser.ts'

/**
 * What the page shows now, as PNG. The browser's own screenshots can wait for ever in a window that
 * is minimised, as ours are.
 */
export async function takePicture(page: ProtocolSession): Promise<Buffer> {
  const drawn = new Promise<string>((resolve) => {
    const stop = page.on('Page.screencastFrame', ({ data }) => {
      stop()
      resolve(data)
    })
  })
  await page.send('Page.startScreencast', { format: 'png' })
  const data = await drawn
  await page.send('Page.stopScreencast')
  return Buffer.from(data, 'base64')
}
