/** Brings a video from the service to the disk, piece by piece, and proves it against its snapshot. */
import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { HttpInit } from '../../../core/http.ts'
import { discardBody } from '../../../core/response-body.ts'
import { deadline } from '../../../core/timers.ts'
import type { LoadedImage } from '../../../publishing/content/prepared-content.ts'
import { loadPublishingImages } from '../../../publishing/content/publishing-images.ts'
import { makePrivateFolder, PRIVATE_FILE, removePrivateFolder } from '../douyin-private-folders.ts'
import { douyinFail } from '../douyin-texts.ts'
import { VIDEO_UPLOAD_PATH, type DouyinVideo } from './douyin-claim.ts'
import type { MediaSource, VideoContent } from './douyin-content.ts'

const DOWNLOAD_LIMIT_MS = 300_000
const SIGNATURE_BYTES = 12

const FAILURES = {
  foreign: ['VIDEO_SOURCE_UNSUPPORTED', '企业视频地址无效，请从本系统视频库重新选择视频'],
  redirect: ['VIDEO_SOURCE_UNSUPPORTED', '云端视频重定向地址无效，未继续下载'],
  unreachable: ['VIDEO_FETCH_FAILED', '读取企业视频文件时网络中断，请检查网络后重试'],
  gone: ['VIDEO_UNAVAILABLE', '无法读取企业视频文件，请确认视频未被删除'],
  otherLength: ['VIDEO_INVALID', '企业视频文件大小与快照不一致或超过 500 MiB 上限'],
  tooLarge: ['VIDEO_TOO_LARGE', '企业视频文件超出允许大小或与快照不一致'],
  brokenOff: ['VIDEO_FETCH_FAILED', '下载企业视频文件时连接中断，请检查网络后重试'],
  incomplete: ['VIDEO_INVALID', '下载的企业视频字节数不完整，已放弃本次上传'],
  container: ['VIDEO_FORMAT_UNSUPPORTED', '企业视频容器格式与声明不一致，仅支持标准 MP4 或 WebM'],
  digest: ['VIDEO_INVALID', '企业视频完整性校验未通过，请重新上传视频后重试'],
  gifCover: [
    'IMAGE_FORMAT_UNSUPPORTED',
    '抖音视频封面不支持 GIF 动图，请更换为 PNG、JPG 或 WebP 图片',
  ],
} as const

export interface LoadedVideo extends VideoContent {
  /** Its folder is the caller's to remove. */
  videoFile: { path: string; tempDir: string }
  posterImage?: LoadedImage
}

type Download = MediaSource & { signal: AbortSignal }

/** Leaves nothing on the disk when it fails. */
export async function loadDouyinVideoMedia(
  content: VideoContent,
  source: MediaSource,
): Promise<LoadedVideo> {
  const { video } = content
  const download = { ...source, signal: deadline(DOWNLOAD_LIMIT_MS, source.signal) }
  const response = await requestVideo(video, download)
  let tempDir: string | undefined
  try {
    if (!response.ok || !response.body) douyinFail(FAILURES.gone)
    const declaredBytes = Number(response.headers.get('content-length'))
    if (declaredBytes > 0 && declaredBytes !== video.bytes) douyinFail(FAILURES.otherLength)

    tempDir = await makePrivateFolder('video')
    const path = join(tempDir, video.mime === 'video/webm' ? 'video-1.webm' : 'video-1.mp4')
    await saveVideo(piecesOf(response.body, download.signal), path, video)
    const posterImage = video.posterUrl ? await loadCover(video.posterUrl, source) : undefined
    return { ...content, videoFile: { path, tempDir }, posterImage }
  } catch (error) {
    await discardBody(response)
    if (tempDir) await removePrivateFolder(tempDir)
    throw error
  }
}

/** The service may send the request on to its media host, once. */
async function requestVideo({ url }: DouyinVideo, download: Download): Promise<Response> {
  if (!VIDEO_UPLOAD_PATH.test(url)) douyinFail(FAILURES.foreign)
  const response = await request(new URL(url, download.apiBase), 'manual', download)
  const location = response.headers.get('location')
  if (![302, 307].includes(response.status) || !location) return response

  await discardBody(response)
  const target = URL.canParse(location) ? new URL(location) : undefined
  if (target?.protocol !== 'https:' || target.username || target.password) {
    douyinFail(FAILURES.redirect)
  }
  return request(target, 'error', download)
}

async function request(
  address: URL,
  redirect: HttpInit['redirect'],
  { fetch, signal }: Download,
): Promise<Response> {
  try {
    return await fetch(address.href, { redirect, signal })
  } catch {
    signal.throwIfAborted()
    return douyinFail(FAILURES.unreachable)
  }
}

/** Apart from the writing, so that a full disk isn't taken for a lost connection. */
async function* piecesOf(body: AsyncIterable<Uint8Array>, signal: AbortSignal) {
  try {
    for await (const piece of body) {
      signal.throwIfAborted()
      yield piece
    }
  } catch {
    signal.throwIfAborted()
    douyinFail(FAILURES.brokenOff)
  }
}

async function saveVideo(
  pieces: AsyncIterable<Uint8Array>,
  path: string,
  video: DouyinVideo,
): Promise<void> {
  const digest = createHash('sha256')
  let start = Buffer.alloc(0)
  let bytes = 0
  const file = await open(path, PRIVATE_FILE.flag, PRIVATE_FILE.mode)
  try {
    for await (const piece of pieces) {
      bytes += piece.length
      if (bytes > video.bytes) douyinFail(FAILURES.tooLarge)
      if (start.length < SIGNATURE_BYTES) {
        start = Buffer.concat([start, piece.subarray(0, SIGNATURE_BYTES)])
      }
      digest.update(piece)
      await file.appendFile(piece)
    }
    await file.sync()
  } finally {
    await file.close()
  }
  if (bytes !== video.bytes) douyinFail(FAILURES.incomplete)
  if (detectContainerMime(start) !== video.mime) douyinFail(FAILURES.container)
  if (video.sha256 && digest.digest('hex') !== video.sha256) douyinFail(FAILURES.digest)
}

function detectContainerMime(start: Buffer): DouyinVideo['mime'] | undefined {
  if (start.length >= SIGNATURE_BYTES && start.toString('latin1', 4, 8) === 'ftyp') {
    return 'video/mp4'
  }
  return start.toString('hex', 0, 4) === '1a45dfa3' ? 'video/webm' : undefined
}

async function loadCover(src: string, source: MediaSource): Promise<LoadedImage | undefined> {
  const wanted = { images: [{ src, marker: 'cover', alt: 'cover' }] }
  const [cover] = (await loadPublishingImages(wanted, { ...source, errorPrefix: 'DYC' })).images
  if (cover?.mime === 'image/gif') douyinFail(FAILURES.gifCover)
  return cover
}
