import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { utf8 } from '../../support/bytes.ts'
import { contentOf } from './site-content.ts'
import { ownWebsite } from './website-records.ts'

const DNS_TARGET = 'sites.vyr.example'
export const PLATFORM_DOMAIN_SUFFIX = 'vyr-site.example'
const MAX_BYTES = 2 * 1024 * 1024

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/website/status', (c) => {
    const { ownerId, domain, published } = ownWebsite(c, store)
    return c.json({
      exists: published !== undefined,
      status: published ? 'generated' : 'empty',
      generatedAt: published?.at ?? null,
      domain,
      siteUrl: `/site/${ownerId}`,
      dnsTarget: DNS_TARGET,
      platformDomainSuffix: PLATFORM_DOMAIN_SUFFIX,
      allowGenerate: caller(c).allowWebsite !== false,
    })
  })

  app.get('/website/capacity', (c) => {
    const website = ownWebsite(c, store)
    const { articles, products, profile, gallery } = contentOf(store, website)
    const sections = [
      { key: 'articles', label: '资讯', bytes: sizeOf(articles) },
      { key: 'products', label: '产品', bytes: sizeOf(products) },
      { key: 'design', label: '版式', bytes: sizeOf(website.draft?.design.pages ?? []) },
      { key: 'profile', label: '简介', bytes: utf8(profile).length },
      { key: 'gallery', label: '风采', bytes: sizeOf(gallery) },
    ]
      .filter(({ bytes }) => bytes > 0)
      .toSorted((a, b) => b.bytes - a.bytes)
    const usedBytes = sections.reduce((sum, { bytes }) => sum + bytes, 0)
    return c.json({
      maxBytes: MAX_BYTES,
      usedBytes,
      remainingBytes: Math.max(0, MAX_BYTES - usedBytes),
      overLimit: usedBytes > MAX_BYTES,
      sectionBreakdown: sections,
      largestSection: sections[0]?.key ?? '',
      articleCount: articles.length,
      productCount: products.length,
    })
  })

  app.get('/website/filing-number', (c) =>
    c.json({ filingNumber: ownWebsite(c, store).filingNumber }),
  )

  app.put('/website/filing-number', async (c) => {
    const website = ownWebsite(c, store)
    const { filingNumber } = await readBody(c)
    if (!isText(filingNumber, 0, 100)) throw new Refusal(400, '备案号不能超过 100 个字符')
    website.filingNumber = filingNumber.trim()
    return c.json({ filingNumber: website.filingNumber })
  })

  return app
}

function sizeOf(entries: readonly object[]): number {
  return entries.reduce((sum, entry) => sum + utf8(JSON.stringify(entry)).length, 0)
}
