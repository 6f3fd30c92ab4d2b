import jsQR from 'jsqr'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { QrPicture } from './QrPicture.tsx'

test('the picture can be read from a dark page', async () => {
  const link = 'snssdk1128://openplatform/share?title=净水'
  await render(<QrPicture text={link} label="二维码" />)
  const image = new Image()
  const markup = new XMLSerializer().serializeToString(page.getByRole('img').element())
  image.src = `data:image/svg+xml,${encodeURIComponent(markup)}`
  await image.decode()

  const canvas = new OffscreenCanvas(260, 260).getContext('2d')!
  canvas.fillRect(0, 0, 260, 260)
  canvas.drawImage(image, 20, 20)
  expect(jsQR(canvas.getImageData(0, 0, 260, 260).data, 260, 260)?.data).toBe(link)
})

test('a text that is too long gives a notice, and the page stays', async () => {
  await render(<QrPicture text={'a'.repeat(667)} label="二维码" />)
  await expect.element(page.getByRole('alert')).toHaveTextContent('二维码无法生成')
})
