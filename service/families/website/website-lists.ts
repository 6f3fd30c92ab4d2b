import { isRecord, isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { ownedBy, ownWebsite } from './website-records.ts'

/** Banners, links and the gallery: each is saved whole, and answered as it was saved. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/website/gallery-albums', (c) => {
    const { ownerId } = ownWebsite(c, store)
    const images = ownedBy(store.albumImages, ownerId)
    return c.json({
      images: images.map(({ id, url, name, categoryId = '' }) => ({ id, url, name, categoryId })),
      categories: ownedBy(store.albumCategories, ownerId).map(({ id, name }) => ({ id, name })),
    })
  })

  app.get('/website/banners', (c) => c.json(ownWebsite(c, store).banners))
  app.put('/website/banners', async (c) => {
    const website = ownWebsite(c, store)
    const { banners } = await readBody(c)
    if (!isList(banners, isRecord, 0, 4)) throw new Refusal(400, 'Banner 最多 4 张')
    website.banners = banners.map(({ id, imageId, url, title, description }) => {
      if (!isText(url, 1, 2048) || !isText(title, 0, 200) || !isText(description, 0, 1000)) {
        throw new Refusal(400, 'Banner 内容过长或格式无效')
      }
      return { id: idOf(id), imageId: isName(imageId) ? imageId : '', url, title, description }
    })
    return c.json(website.banners)
  })

  app.get('/website/links', (c) => c.json(ownWebsite(c, store).links))
  app.put('/website/links', async (c) => {
    const website = ownWebsite(c, store)
    const { links } = await readBody(c)
    if (!isList(links, isRecord, 0, 100)) throw new Refusal(400, '友情链接最多 100 条')
    website.links = links.map(({ id, name, url }, sortOrder) => {
      if (!isName(name) || !isText(url, 1, 2048) || !/^https?:\/\//iu.test(url)) {
        throw new Refusal(400, `第 ${sortOrder + 1} 条链接须有名称和 http(s) 地址`)
      }
      return { id: idOf(id), name, url, sortOrder }
    })
    return c.json(website.links)
  })

  app.get('/website/gallery-config', (c) => c.json(ownWebsite(c, store).gallery))
  app.put('/website/gallery-config', async (c) => {
    const website = ownWebsite(c, store)
    const { categories, imageIds } = await readBody(c)
    // Ids of things that are gone are no reason to refuse: the user can't untick them.
    if (!isList(categories, isName, 0, 100) || !isList(imageIds, isName, 0, 200)) {
      throw new Refusal(400, '最多选择 100 个分类、200 张照片')
    }
    website.gallery = { categories, imageIds }
    return c.json(website.gallery)
  })

  return app
}

function idOf(sent: unknown): string {
  return isName(sent) ? sent : crypto.randomUUID()
}
