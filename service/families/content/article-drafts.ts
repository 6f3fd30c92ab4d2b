import { Hono } from 'hono'
import { isText } from '#bridge/shapes.ts'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { escapeHtml } from './article-text.ts'
import { addArticle } from './articles.ts'
import { imageTextLines, imageTextTitle, namedImageTextWork } from './image-text.ts'

/** Articles that hold the user's own words: written by hand, or made of an image-text work. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  /** The article that each save made, by account and request id. */
  const saves = new Map<string, string>()

  app.post('/generation/manual', async (c) => {
    const { id: ownerId } = caller(c, 'user')
    const { title, content } = await readBody(c)
    const requestId = c.req.header('idempotency-key')
    if (!requestId) throw new Refusal(400, '缺少请求标识')
    const save = JSON.stringify([ownerId, requestId])
    const earlierId = saves.get(save)
    if (earlierId) {
      const earlier = store.articles.get(earlierId)
      if (!earlier) throw new Refusal(410, '这次保存的文章已删除', 'ARTICLE_DELETED', FINAL)
      return c.json(earlier)
    }
    if (!isText(title, 1, 200) || !isText(content, 1, 200_000)) {
      throw new Refusal(400, '请填写文章标题和正文', 'ARTICLE_INVALID', FINAL)
    }
    const uploads = Array.from(
      content.matchAll(/src="\/uploads\/([^"]+)"/gu),
      ([, name = '']) => name,
    )
    if (uploads.some((name) => !store.uploads.has(name))) {
      throw new Refusal(409, '正文中的图片已不可用，请重新选择', 'ARTICLE_IMAGE_UNAVAILABLE', FINAL)
    }
    const article = addArticle(store, { ...BY_HAND, ownerId, title: title.trim(), content })
    saves.set(save, article.id)
    return c.json(article, 201)
  })

  app.post('/image-text/works/:id/xiaohongshu-draft', (c) => {
    const work = namedImageTextWork(c, store)
    const images = work.results.flatMap((id) => store.albumImages.get(id) ?? [])
    if (!work.completedAt || images.length === 0) throw new Refusal(409, '作品还没有可用的成品图')
    const title = imageTextTitle(work)
    const lines = imageTextLines(work)
    const texts = lines.length > 0 ? lines : [title]
    const pictures = images.map(({ url }) => `<p><img src="${url}" alt="配图"></p>`)
    const { id } = addArticle(store, {
      ...BY_HAND,
      // A model has made the images, and platforms want to be told.
      via: 'llm',
      ownerId: work.ownerId,
      title,
      content: [...texts.map((text) => `<p>${escapeHtml(text)}</p>`), ...pictures].join('\n'),
      planName: '图文作品',
      imageUrls: images.map(({ url }) => url),
      imageRefs: images.map(({ id: assetId, url }) => ({ assetId, url })),
    })
    return c.json({ articleId: id }, 201)
  })

  return app
}

const FINAL = { terminal: true }
const BY_HAND = { source: 'manual', via: 'manual' } as const
