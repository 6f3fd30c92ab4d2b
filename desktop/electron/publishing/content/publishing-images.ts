import { UserFacingError } from '#bridge/user-facing-error.ts'
import type { HttpFetch } from '../../core/http.ts'
import { discardBody } from '../../core/response-body.ts'
import { deadline } from '../../core/timers.ts'
import { publishFail } from '../publishing-error.ts'
import type { ImageType, LoadedContent, LoadedImage, PreparedContent } from './prepared-content.ts'

/** Of all images of one article together. */
export const MAX_IMAGE_BYTES = 8 * 1024 * 1024
const READ_TIMEOUT_MS = 20_000

const INLINE_IMAGE = /^data:(image\/(?:png|jpeg|gif|webp));base64,([A-Za-z0-9+/]+={0,2})$/u
const UPLOAD_PATH = /^\/uploads\/[0-9a-f]{64}\.(?:png|jpg|gif|webp)$/u

const FAILURES = {
  tooLarge: ['IMAGE_TOO_LARGE', '正文图片合计不能超过 8 MiB'],
  emptyOrTooLarge: ['IMAGE_TOO_LARGE', '正文图片为空或合计超过 8 MiB'],
  foreign: ['IMAGE_SOURCE_UNSUPPORTED', '正文图片须先上传到本系统相册，暂不自动读取外部图片地址'],
  brokenOff: ['IMAGE_FETCH_FAILED', '读取正文配图时网络中断，请检查网络后重试'],
  gone: ['IMAGE_UNAVAILABLE', '无法读取正文配图，请检查相册图片是否仍存在'],
  unknownType: ['IMAGE_INVALID', '正文图片不是受支持的 PNG、JPEG、GIF 或 WebP'],
  otherType: ['IMAGE_INVALID', '正文图片格式与文件内容不符'],
} as const

export interface ImageLoadOptions {
  /** The service's origin: the only place from which images are read. */
  apiBase: string
  fetch: HttpFetch
  errorPrefix: string
  signal?: AbortSignal
}

interface ImageFile {
  declaredType: string | undefined
  bytes: Buffer
}

/** Reads an article's images into memory, each tested by its size and its first bytes. */
export async function loadPublishingImages<Content extends Pick<PreparedContent, 'images'>>(
  content: Content,
  options: ImageLoadOptions,
): Promise<Omit<Content, 'images'> & Pick<LoadedContent, 'images'>> {
  const images: LoadedImage[] = []
  let budgetBytes = MAX_IMAGE_BYTES
  for (const { src, marker, alt } of content.images) {
    options.signal?.throwIfAborted()
    const { declaredType, bytes } =
      decodeInline(src, budgetBytes, options) ?? (await readUpload(src, budgetBytes, options))
    if (bytes.length === 0 || bytes.length > budgetBytes) fail('emptyOrTooLarge', options)
    const mime = detectImageType(bytes) ?? fail('unknownType', options)
    if (mime !== declaredType) fail('otherType', options)
    budgetBytes -= bytes.length
    images.push({ marker, alt, mime, base64: bytes.toString('base64') })
  }
  return { ...content, images }
}

function detectImageType(bytes: Buffer): ImageType | undefined {
  const start = bytes.toString('latin1', 0, 12)
  if (bytes.length > 8 && start.startsWith('\x89PNG\r\n\x1A\n')) return 'image/png'
  if (bytes.length > 3 && start.startsWith('\xFF\xD8\xFF')) return 'image/jpeg'
  if (start.startsWith('GIF87a') || start.startsWith('GIF89a')) return 'image/gif'
  if (start.startsWith('RIFF') && start.slice(8) === 'WEBP') return 'image/webp'
  return undefined
}

function decodeInline(
  src: string,
  budgetBytes: number,
  options: ImageLoadOptions,
): ImageFile | undefined {
  const [, declaredType, base64] = INLINE_IMAGE.exec(src) ?? []
  if (base64 === undefined) return undefined
  if (base64.length > Math.ceil(budgetBytes / 3) * 4) fail('tooLarge', options)
  return { declaredType, bytes: Buffer.from(base64, 'base64') }
}

async function readUpload(
  src: string,
  budgetBytes: number,
  options: ImageLoadOptions,
): Promise<ImageFile> {
  const address = uploadAddress(src, options.apiBase) ?? fail('foreign', options)
  try {
    const signal = deadline(READ_TIMEOUT_MS, options.signal)
    const response = await options.fetch(address, { redirect: 'manual', signal })
    const refusal =
      (!response.ok && 'gone') ||
      (Number(response.headers.get('content-length')) > budgetBytes && 'tooLarge')
    if (refusal) {
      await discardBody(response)
      fail(refusal, options)
    }
    const parts: Uint8Array[] = []
    let length = 0
    for await (const part of response.body ?? fail('gone', options)) {
      length += part.length
      if (length > budgetBytes) fail('tooLarge', options)
      parts.push(part)
    }
    const declaredType = response.headers.get('content-type')?.split(';')[0]
    return { declaredType, bytes: Buffer.concat(parts, length) }
  } catch (error) {
    options.signal?.throwIfAborted()
    if (error instanceof UserFacingError) throw error
    return fail('brokenOff', options)
  }
}

function uploadAddress(src: string, apiBase: string): string | undefined {
  if (!URL.canParse(src, apiBase)) return undefined
  const url = new URL(src, apiBase)
  const plain = !url.username && !url.password && !url.search && !url.hash
  const own = url.origin === new URL(apiBase).origin && UPLOAD_PATH.test(url.pathname)
  return plain && own ? url.href : undefined
}

function fail(reason: keyof typeof FAILURES, { errorPrefix }: ImageLoadOptions): never {
  const [code, message] = FAILURES[reason]
  publishFail(`${errorPrefix}_${code}`, message)
}
