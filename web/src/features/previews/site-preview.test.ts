import { expect, test } from 'vitest'
import { buildSitePreview, type SitePreviewOptions } from './site-preview.ts'

const MIB = 1024 * 1024
const LOGO = `/uploads/${'a'.repeat(64)}.png`
const PHOTO = `/uploads/${'b'.repeat(64)}.png`
const VIDEO = `/uploads/videos/${'c'.repeat(64)}.mp4`

const SITE = `<html><body>
<header><a class="site-brand"><img class="site-brand-logo" src="${LOGO}" srcset="${PHOTO} 2x"></a></header>
<section id="videos"><video src="${VIDEO}" poster="${PHOTO}"></video><video src="https://x.cn/v.mp4"></video></section>
<main><img src="${PHOTO}"><video src="${VIDEO}"></video></main>
</body></html>`

const imageOf = (bytes: number) => async () =>
  new Blob([new Uint8Array(bytes)], { type: 'image/png' })
const DATA = `data:image/png;base64,${btoa('\0')}`

async function build(options: Partial<SitePreviewOptions> = {}) {
  const preview = await buildSitePreview(SITE, {
    isCurrent: () => true,
    readAsset: imageOf(1),
    videoOrigin: 'https://media.example.com',
    ...options,
  })
  const site = new DOMParser().parseFromString(preview.html, 'text/html')
  const media = site.querySelectorAll('img, video')
  return Array.from(media, (element) => element.getAttribute('src'))
}

const PLAYED = `https://media.example.com${VIDEO}`

test.each<[string, Partial<SitePreviewOptions>, string[]]>([
  [
    'a site of the user: brand images and site videos',
    {},
    [DATA, PLAYED, 'https://x.cn/v.mp4', PHOTO, VIDEO],
  ],
  [
    'a design of the service: everything',
    { trustedDesign: true },
    [DATA, PLAYED, 'https://x.cn/v.mp4', DATA, PLAYED],
  ],
  [
    'videos stay where no web address serves them',
    { videoOrigin: 'vyr://app' },
    [DATA, VIDEO, 'https://x.cn/v.mp4', PHOTO, VIDEO],
  ],
])('%s', async (_what, options, sources) => {
  expect(await build(options)).toEqual(sources)
})

test('a logo of 6 MiB is too large, except in a design of the service', async () => {
  const readAsset = (path: string) => imageOf(path === LOGO ? 6 * MIB : 1)()
  await expect(build({ readAsset })).rejects.toThrow('品牌图片格式或大小无效，请重新上传')
  await expect(build({ readAsset, trustedDesign: true })).resolves.toHaveLength(5)
})

test('a preview that nobody wants any more is given up after the image being read', async () => {
  let wanted = true
  const readAsset = async () => {
    wanted = false
    return new Blob(['x'], { type: 'image/png' })
  }
  await expect(build({ readAsset, isCurrent: () => wanted })).rejects.toThrow('官网预览已取消')
})
