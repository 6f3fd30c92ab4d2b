import { isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { fromBase64, sha256Hex, type Bytes } from '../../support/bytes.ts'
import { workspaceOf } from '../accounts/accounts.ts'
import { storeImages } from './album-images.ts'
import { assertRoom } from './storage.ts'
import { readVideoDetails, videoRow, videoStorage, type LibraryVideo } from './videos.ts'

/** A video that was announced. It enters the library once it is there and has been completed. */
export interface VideoUpload {
  /** Who sends it. A client sends into the library of its web account. */
  ownerId: string
  contentType: LibraryVideo['mime']
  bytes: number
  filename: string
  /** Stands unless the completion names another. */
  title: string
  state: 'prepared' | 'received' | 'completed' | 'aborted'
  content?: Bytes
}

const MAX_BYTES = 500 * 1024 * 1024
const isVideoType = oneOf(['video/mp4', 'video/webm'])

/** What files of each type begin with. */
const STARTS = { 'video/mp4': /^.{4}ftyp/su, 'video/webm': /^.E\xdf\xa3/su }

/** Announces a video, and answers the session with which its content is sent to the service. */
export function prepareVideoUpload(store: Store, video: Omit<VideoUpload, 'state'>) {
  const uploadId = crypto.randomUUID()
  store.videoUploads.set(uploadId, { ...video, state: 'prepared' })
  const headers = { 'Content-Type': video.contentType }
  return {
    uploadId,
    mode: 'local',
    upload: { method: 'PUT', url: `/api/videos/uploads/${uploadId}/content`, headers },
  }
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const openUpload = (c: ServiceContext) => {
    const upload = found(
      store.videoUploads.get(c.req.param('id') ?? ''),
      ({ ownerId }) => ownerId === caller(c).id,
    )
    if (upload.state === 'prepared' || upload.state === 'received') return upload
    throw new Refusal(409, '上传会话已结束，请重新上传')
  }

  app.post('/videos/uploads', async (c) => {
    const account = caller(c, 'user', 'client')
    const sent = await readBody(c)
    const { filename, mime, bytes } = sent
    if (!isVideoType(mime) || !isText(filename, 1, 1000)) {
      throw new Refusal(415, '仅支持 MP4 和 WebM 视频')
    }
    if (!isWhole(bytes, 1, MAX_BYTES)) throw new Refusal(400, '视频不能为空，且不能超过 500 MiB')
    const { title } = readVideoDetails(store, workspaceOf(account), sent)
    assertRoom(videoStorage(store, workspaceOf(account)), [bytes])
    const video = { ownerId: account.id, contentType: mime, bytes, filename, title }
    return c.json(prepareVideoUpload(store, video), 201)
  })

  app.put('/videos/uploads/:id/content', async (c) => {
    const { contentType, bytes } = openUpload(c)
    if (c.req.header('content-type') !== contentType) {
      throw new Refusal(415, '视频格式与上传会话不一致')
    }
    const content = await c.req.raw.arrayBuffer().catch(() => undefined)
    if (content?.byteLength !== bytes) throw new Refusal(400, '视频大小与上传会话不一致')
    // It may have been aborted while its content arrived.
    Object.assign(openUpload(c), { state: 'received', content: new Uint8Array(content) })
    return c.json({ ok: true })
  })

  app.post('/videos/uploads/:id/complete', async (c) => {
    const ownerId = workspaceOf(caller(c))
    const sent = await readBody(c)
    const upload = openUpload(c)
    const { content, contentType: mime, filename, bytes, title } = upload
    if (!content) throw new Refusal(409, '视频内容尚未上传完成')
    if (!STARTS[mime].test(String.fromCharCode(...content.subarray(0, 8)))) {
      throw new Refusal(415, '文件内容不是有效的 MP4 或 WebM 视频')
    }
    const details = readVideoDetails(store, ownerId, { title, ...sent })
    Object.assign(upload, { state: 'completed', content: undefined })

    const sha256 = await sha256Hex(content)
    const file = `videos/${sha256}.${mime.replace('video/', '')}`
    const video: LibraryVideo = {
      id: crypto.randomUUID(),
      ownerId,
      ...details,
      filename,
      tags: [],
      mime,
      bytes,
      sha256,
      durationSec: measure(sent.durationSec),
      width: measure(sent.width),
      height: measure(sent.height),
      url: `/uploads/${file}`,
      updatedAt: store.now().toISOString(),
    }
    video.posterImageId ??= await storePoster(store, video, sent.posterDataUrl)
    store.uploads.set(file, { type: mime, bytes: content })
    store.videos.set(video.id, video)
    return c.json(videoRow(store, video), 201)
  })

  app.post('/videos/uploads/:id/abort', (c) => {
    Object.assign(openUpload(c), { state: 'aborted', content: undefined })
    return c.json({ ok: true })
  })

  return app
}

function measure(sent: unknown): number | null {
  return isWhole(sent, 0, 86_400) ? sent : null
}

/** A client can't write to the album, so its poster comes along with the video. */
async function storePoster(store: Store, { ownerId, title }: LibraryVideo, dataUrl: unknown) {
  const base64 = /^data:image\/jpeg;base64,([\w+/=]+)$/u.exec(String(dataUrl))?.[1]
  if (!base64) return null
  const poster = { name: `${title}-poster.jpg`, content: fromBase64(base64) }
  const [image] = await storeImages(store, { ownerId }, [poster])
  return image?.id ?? null
}
