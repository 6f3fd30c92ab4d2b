import { Hono } from 'hono'
import { found, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { renderSite } from './rendering/render-site.ts'
import { pageKey } from './rendering/site.ts'
import { contentOf, ownerOf } from './site-content.ts'
import { imageIdsOf } from './site-design.ts'
import { countVisit } from './visits.ts'
import { ownWebsite, type Website } from './website-records.ts'

const KEPT_REVISIONS = 20

/** Puts everything that is saved on the live site. */
export function publishWebsite(store: Store, website: Website, at: string): void {
  const { content, design } = structuredClone(savedState(store, website))
  website.published = { revision: (website.published?.revision ?? 0) + 1, at, content, design }
  if (!design) return
  const revision = { id: crypto.randomUUID(), createdAt: at, design }
  website.revisions = [revision, ...website.revisions].slice(0, KEPT_REVISIONS)
}

/** The draft's images that have left the album. */
export function missingImages(store: Store, { draft, candidateImages, ownerId }: Website) {
  return (draft ? imageIdsOf(draft.design) : [])
    .filter((id) => store.albumImages.get(id)?.ownerId !== ownerId)
    .map((id) => ({ id, name: candidateImages.find((image) => image.id === id)?.name ?? '' }))
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/website/preview', async (c) => {
    const website = ownWebsite(c, store)
    const { published, domain } = website
    const { content, design } = savedState(store, website)
    const { banners, products, profile, gallery, videos, links, articles } = content
    const state = JSON.stringify([content, design])
    const pages = design?.pages ?? [{ slug: 'home', title: '首页' }]
    return c.json({
      html: found(
        renderSite(ownerOf(store, website), content, design, c.req.query('page') ?? 'home'),
      ),
      design: design !== undefined,
      publishedRevision: String(published?.revision ?? 0),
      pendingChanges: state !== JSON.stringify([published?.content, published?.design]),
      sources: {
        banners: banners.length,
        products: products.length,
        profile: profile !== '',
        gallery: gallery.length,
        videos: videos.length,
        links: links.length,
        articles: articles.length,
      },
      pages: pages.map(({ slug, title }) => ({ slug: pageKey(slug), title })),
      domain,
      previewToken: await previewToken(store, website),
    })
  })

  app.post('/website/publish', async (c) => {
    const website = ownWebsite(c, store)
    const sent = await readBody(c)
    if (sent.previewToken !== (await previewToken(store, website))) {
      throw new Refusal(409, '官网内容已变化，请重新预览后再发布', 'WEBSITE_PREVIEW_CHANGED')
    }
    if (missingImages(store, website).length > 0) {
      throw new Refusal(
        409,
        '草稿使用了已从相册移除的图片，请更换或清空后再发布',
        'WEBSITE_IMAGE_MISSING',
      )
    }
    publishWebsite(store, website, store.now().toISOString())
    return c.json({ publishedRevision: String(website.published?.revision) })
  })

  return app
}

/** The published sites below /site, for anybody. */
export function publicSites(store: Store) {
  return new Hono<ServiceEnv>().get('/:userId/:page{.+}?', (c) => {
    const website = store.websites.get(c.req.param('userId'))
    const live = website?.published
    const key = c.req.param('page') ?? 'home'
    const html = live && renderSite(ownerOf(store, website), live.content, live.design, key)
    if (html) countVisit(c, store, website.ownerId, key)
    // Sites share their origin with the console, whose storage holds the login.
    c.header('content-security-policy', "script-src 'none'; object-src 'none'; base-uri 'none'")
    return html
      ? c.html(html)
      : c.html('<!doctype html><title>404</title><p>页面不存在或尚未发布', 404)
  })
}

function savedState(store: Store, website: Website) {
  const design = website.draft?.design
  return { content: contentOf(store, website, design), design }
}

function previewToken(store: Store, website: Website): Promise<string> {
  return sha256Hex(JSON.stringify(savedState(store, website)))
}
