import { Hono } from 'hono'
import { assertCurrent, found, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { unitPrice } from '../funds/credit-costs.ts'
import { composeDesign } from './design-composer.ts'
import { renderSite } from './rendering/render-site.ts'
import { contentOf, ownerOf } from './site-content.ts'
import { isPalette, isStyle, parseDesign, STYLE_DEFAULTS, type SiteDesign } from './site-design.ts'
import { materialOf, runningGeneration } from './website-generation.ts'
import { missingImages } from './website-publishing.ts'
import { ownedBy, ownWebsite, saveDraft, type Website } from './website-records.ts'

const SAMPLE_PAGES = 4

/** The draft of the design, and what it would look like. All of this is free. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const render = (website: Website, design: SiteDesign, page: string) =>
    found(renderSite(ownerOf(store, website), contentOf(store, website, design), design, page))

  app.get('/website/design', (c) => {
    const website = ownWebsite(c, store)
    const { ownerId, draft, version, published, revisions, candidateImages } = website
    const { brand, knowledge, images } = materialOf(store, ownerId)
    return c.json({
      ...draft,
      version,
      cost: unitPrice(store, caller(c), 'website_design'),
      brandReady: Boolean(brand.companyName),
      publishedDesign: published?.design !== undefined,
      publishedRevision: String(published?.revision ?? 0),
      generation: runningGeneration(c, store, 'website_design'),
      knowledge: knowledge.map(({ content: _text, ownerId: _owner, ...entry }) => entry),
      images: images.map(({ id, name, categoryId }) => ({ id, name, categoryId })),
      candidateImages,
      albumCategories: ownedBy(store.albumCategories, ownerId).map(({ id, name }) => ({
        id,
        name,
      })),
      revisions: revisions.map(({ id, createdAt }) => ({ id, created_at: createdAt })),
      publishBlockedImages: missingImages(store, website),
    })
  })

  app.put('/website/design/draft', async (c) => {
    const website = ownWebsite(c, store)
    const { expectedVersion, design } = await readBody(c)
    assertCurrent(expectedVersion, website.version)
    saveDraft(store, website, parseDesign(design))
    return c.json({ version: website.version })
  })

  app.post('/website/design/restore', async (c) => {
    const website = ownWebsite(c, store)
    const { expectedVersion, revisionId } = await readBody(c)
    assertCurrent(expectedVersion, website.version)
    saveDraft(store, website, found(website.revisions.find(({ id }) => id === revisionId)).design)
    return c.json({ version: website.version })
  })

  app.post('/website/design/preview-draft', async (c) => {
    const website = ownWebsite(c, store)
    const { design, page } = await readBody(c)
    return c.json({ html: render(website, parseDesign(design), String(page)) })
  })

  app.get('/website/design/template-preview', (c) => {
    const website = ownWebsite(c, store)
    const { style, palette, page: asked, sample } = c.req.query()
    if (!isStyle(style) || !isPalette(palette)) throw new Refusal(400, '模板或配色不存在')
    const own = sample === '1' ? undefined : website.draft?.design
    const filled =
      own ??
      composeDesign({ ...materialOf(store, website.ownerId), style, pageCount: SAMPLE_PAGES })
    const design = { ...filled, style, palette, typography: STYLE_DEFAULTS[style].typography }
    const pages = design.pages.map(({ slug, title }) => ({ slug, title }))
    const page = (pages.find(({ slug }) => slug === asked) ?? found(pages[0])).slug
    return c.json({
      html: render(website, design, page),
      pages,
      page,
      source: own ? 'account-draft' : 'sample',
      hasDraft: website.draft !== undefined,
    })
  })

  return app
}
