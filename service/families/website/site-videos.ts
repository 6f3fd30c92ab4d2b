import { isRecord, isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { ownWebsite, type Website, type WebsiteVideo } from './website-records.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const reply = ({ videos }: Website) =>
    videos.flatMap((entry) => {
      const video = store.videos.get(entry.videoId)
      if (!video) return []
      const { title: videoTitle, durationSec } = video
      const posterUrl = store.albumImages.get(entry.posterImageId ?? '')?.url ?? ''
      return { ...entry, videoTitle, durationSec, posterUrl }
    })

  app.get('/website/videos', (c) => c.json(reply(ownWebsite(c, store))))

  app.put('/website/videos', async (c) => {
    const website = ownWebsite(c, store)
    const { videos } = await readBody(c)
    if (!isList(videos, isRecord, 0, 50)) throw new Refusal(400, '官网最多展示 50 个视频')
    if (new Set(videos.map(({ videoId }) => videoId)).size < videos.length) {
      throw new Refusal(400, '同一个视频不能重复添加')
    }
    website.videos = videos.map((entry) => readEntry(store, website.ownerId, entry))
    return c.json(reply(website))
  })

  return app
}

function readEntry(store: Store, ownerId: string, entry: Record<string, unknown>): WebsiteVideo {
  const { id, title, description } = entry
  if (!isName(id) || !isText(title, 0, 200) || !isText(description, 0, 1000)) {
    throw new Refusal(400, '视频标题或简介无效')
  }
  const video = store.videos.get(String(entry.videoId))
  if (video?.ownerId !== ownerId) throw new Refusal(400, `视频「${title}」已不在企业视频库中`)
  const poster = store.albumImages.get(String(entry.posterImageId))
  const posterImageId = poster?.ownerId === ownerId ? poster.id : null
  return { id, videoId: video.id, url: video.url, title, description, posterImageId }
}
