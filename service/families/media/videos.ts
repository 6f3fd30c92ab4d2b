import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  assertCurrent,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller, ownRow } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { timeOfChange } from '../../support/time-of-change.ts'
import { ownedBy } from '../website/website-records.ts'
import { capacityOf, purgeBin, type Storage } from './storage.ts'

/** A video of a web account's library. */
export interface LibraryVideo {
  id: string
  ownerId: string
  title: string
  description: string
  filename: string
  tags: string[]
  mime: 'video/mp4' | 'video/webm'
  bytes: number
  sha256: string
  durationSec: number | null
  width: number | null
  height: number | null
  /** Below /uploads/videos. Videos of the same content share their file. */
  url: string
  posterImageId: string | null
  updatedAt: string
}

/** The newest first. */
export function videosOf(store: Store, ownerId: string): LibraryVideo[] {
  return ownedBy(store.videos, ownerId).toReversed()
}

/** As replies show it. A cover that has left the album is none. */
export function videoRow(store: Store, { ownerId: _owner, ...video }: LibraryVideo) {
  const posterUrl = posterUrlOf(store, video)
  return { ...video, posterImageId: posterUrl ? video.posterImageId : null, posterUrl }
}

function posterUrlOf(store: Store, video: { posterImageId: string | null }): string {
  return store.albumImages.get(video.posterImageId ?? '')?.url ?? ''
}

export function videoStorage(store: Store, ownerId: string): Storage<LibraryVideo> {
  return {
    maxBytes: 5 * 1024 ** 3,
    maxFiles: 200,
    live: ownedBy(store.videos, ownerId),
    deleted: ownedBy(store.deletedVideos, ownerId),
    isReferenced: ({ id }) => [...store.taskVideos.values()].some(({ videoId }) => videoId === id),
  }
}

/** Title, description and cover as they were sent. */
export function readVideoDetails(
  store: Store,
  ownerId: string,
  { title, description = '', posterImageId = null }: Record<string, unknown>,
) {
  if (!isText(title, 1, 200)) throw new Refusal(400, '视频标题须为 1 至 200 个字符')
  if (!isText(description, 0, 2000)) throw new Refusal(400, '视频简介不能超过 2000 个字符')
  if (posterImageId === null) return { title, description, posterImageId }
  const poster = store.albumImages.get(String(posterImageId))
  if (poster?.ownerId !== ownerId) throw new Refusal(400, '封面图片已不在企业相册中')
  return { title, description, posterImageId: poster.id }
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const named = (c: ServiceContext) => ownRow(c, store.videos)

  app.get('/videos', (c) =>
    c.json(videosOf(store, caller(c, 'user').id).map((video) => videoRow(store, video))),
  )

  app.get('/videos/capacity', (c) => {
    const storage = videoStorage(store, caller(c, 'user').id)
    return c.json({ ...capacityOf(storage), liveVideos: storage.live.length })
  })

  app.post('/videos/recycle-purge', async (c) => {
    const sent = await readBody(c)
    const outcome = purgeBin(videoStorage(store, caller(c, 'user').id), sent, ({ id, url }) => {
      store.deletedVideos.delete(id)
      const others = [...store.videos.values(), ...store.deletedVideos.values()]
      const isShared = others.some((video) => video.url === url)
      if (!isShared) store.uploads.delete(url.replace('/uploads/', ''))
    })
    return c.json(outcome)
  })

  app.patch('/videos/:id', async (c) => {
    const sent = await readBody(c)
    const video = named(c)
    assertCurrent(sent.expectedUpdatedAt, video.updatedAt)
    const details = readVideoDetails(store, video.ownerId, sent)
    Object.assign(video, details, { updatedAt: timeOfChange(store, video) })
    return c.json(videoRow(store, video))
  })

  app.delete('/videos/:id', (c) => {
    const video = named(c)
    if (store.websites.get(video.ownerId)?.videos.some(({ videoId }) => videoId === video.id)) {
      throw new Refusal(409, '该视频仍在官网展示，请先从官网移除', 'VIDEO_IN_USE')
    }
    store.videos.delete(video.id)
    store.deletedVideos.set(video.id, video)
    return c.json({ ok: true })
  })

  return app
}
