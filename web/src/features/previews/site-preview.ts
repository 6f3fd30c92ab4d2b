import { IMAGE_MAX_BYTES } from '../../api/stored-images.ts'
import { BRAND_IMAGE_MAX_BYTES } from '../../domain/brand-data.ts'
import { OWNED_IMAGE } from '../../domain/web-address.ts'
import { siteOrigin } from '../../session/page-address.ts'
import { imageDataUrl, parseInertHtml, safeHttpOrigin } from './preview-images.ts'

const VIDEO_PATH = /^\/uploads\/videos\/[0-9a-f]{64}\.(?:mp4|webm)$/u

const BRAND_IMAGES =
  'header .site-brand > img.site-brand-logo[src], footer .site-contacts .site-wechat-code > img[src]'
const SITE_VIDEOS = 'section#videos video, section#managed-videos video'

export interface SitePreviewOptions {
  /** False once nobody wants the result any more. */
  isCurrent: () => boolean
  readAsset: (path: string) => Promise<Blob>
  readPosterAsset?: (path: string) => Promise<Blob>
  /** The service designed this document: all of its images and videos are its own. */
  trustedDesign?: boolean
  /** Where videos are played from, if not from the console's own address. */
  videoOrigin?: string
  parse?: (html: string) => Document
}

export interface SitePreview {
  /** A document that needs nothing of the console's address but videos; for a sandboxed frame. */
  html: string
  /** Releases the text, which may hold many images. */
  dispose: () => void
}

/** Writes the stored images of a company website into its document. One failure fails it all. */
export async function buildSitePreview(
  html: string,
  {
    isCurrent,
    readAsset,
    readPosterAsset = readAsset,
    trustedDesign = false,
    videoOrigin = siteOrigin(),
    parse = parseInertHtml,
  }: SitePreviewOptions,
): Promise<SitePreview> {
  const checkCurrent = () => {
    if (!isCurrent()) throw new DOMException('官网预览已取消', 'AbortError')
  }
  const inlined = new Map<string, string>()

  /** Puts the stored image that an attribute names in its place; other addresses stay. */
  const inline = async (
    element: Element,
    attribute: 'src' | 'poster',
    read: SitePreviewOptions['readAsset'],
    maxBytes: number,
  ): Promise<boolean> => {
    const path = element.getAttribute(attribute) ?? ''
    if (!OWNED_IMAGE.test(path)) return false
    let dataUrl = inlined.get(path)
    if (!dataUrl) {
      checkCurrent()
      const image = await read(path)
      checkCurrent()
      dataUrl = await imageDataUrl(image, maxBytes, '品牌图片格式或大小无效，请重新上传')
      checkCurrent()
      inlined.set(path, dataUrl)
    }
    element.setAttribute(attribute, dataUrl)
    return true
  }

  checkCurrent()
  const site = parse(html)
  const maxBytes = trustedDesign ? IMAGE_MAX_BYTES : BRAND_IMAGE_MAX_BYTES
  for (const image of site.querySelectorAll(trustedDesign ? 'img[src]' : BRAND_IMAGES)) {
    if (await inline(image, 'src', readAsset, maxBytes)) image.removeAttribute('srcset')
  }

  const origin = safeHttpOrigin(videoOrigin)
  for (const video of site.querySelectorAll(trustedDesign ? 'video' : SITE_VIDEOS)) {
    const path = video.getAttribute('src') ?? ''
    if (origin && VIDEO_PATH.test(path)) video.setAttribute('src', origin + path)
    await inline(video, 'poster', readPosterAsset, IMAGE_MAX_BYTES)
  }
  checkCurrent()

  const preview: SitePreview = {
    html: `<!doctype html>\n${site.documentElement.outerHTML}`,
    dispose: () => {
      preview.html = ''
    },
  }
  return preview
}
