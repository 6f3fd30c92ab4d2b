import { Hono } from 'hono'
import { found, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

/** A video that was announced. Its content is counted and not kept. */
export interface VideoUpload {
  ownerId: string
  contentType: 'video/mp4' | 'video/webm'
  bytes: number
  isReceived: boolean
}

/** Announces a video, and answers the session with which its content is sent to the service. */
export function prepareVideoUpload(store: Store, video: Omit<VideoUpload, 'isReceived'>) {
  const id = crypto.randomUUID()
  store.videoUploads.set(id, { ...video, isReceived: false })
  const headers = { 'Content-Type': video.contentType }
  return {
    id,
    mode: 'local',
    upload: { method: 'PUT', url: `/api/videos/uploads/${id}/content`, headers },
  }
}

export function routes(store: Store) {
  return new Hono<ServiceEnv>().put('/videos/uploads/:id/content', async (c) => {
    const { id } = caller(c)
    const video = found(store.videoUploads.get(c.req.param('id')), ({ ownerId }) => ownerId === id)
    if (c.req.header('content-type') !== video.contentType) {
      throw new Refusal(415, '视频格式与上传会话不一致')
    }
    if ((await countBytes(c.req.raw.body)) !== video.bytes) {
      throw new Refusal(400, '视频大小与上传会话不一致')
    }
    video.isReceived = true
    return c.json({ ok: true })
  })
}

/** Nothing for a body that broke off. */
async function countBytes(body: ReadableStream<Uint8Array> | null): Promise<number | undefined> {
  let bytes = 0
  const counter = new WritableStream<Uint8Array>({ write: (chunk) => void (bytes += chunk.length) })
  return body?.pipeTo(counter).then(
    () => bytes,
    () => undefined,
  )
}
