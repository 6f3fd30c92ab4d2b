import type { Store } from '../../store.ts'
import type { Website } from './website-records.ts'
import { PLATFORM_DOMAIN_SUFFIX } from './website-status.ts'

export interface PromotionSettings {
  baiduSite: string
  baiduToken: string
  indexNowKey: string
  verificationFiles: { fileName: string; content: string }[]
  verificationMetaTags: string[]
  dnsTxtRecords: { host: string; value: string; note: string }[]
}

export interface Promotion {
  settings: PromotionSettings
  version: number
  /** The request ids of the saves that were applied. */
  saves: Set<string>
  /** Oldest first. */
  actions: PromotionAction[]
  /** The addresses that Baidu has confirmed. */
  pushed: Set<string>
}

export interface PromotionAction {
  requestId: string
  kind: 'check' | 'baidu' | 'indexnow' | 'readability'
  /** Baidu gets the confirmed addresses again. */
  pushAll?: boolean
  createdAt: string
  /** Settings, domain and publication as they were at the start. */
  basis: string
  /** Nothing while it runs. */
  outcome?: { status: string; message: string; completedAt: string }
}

const ACTION_MS = 4000
const CONTENT_THRESHOLD = 300

/** The website's promotion, with every action finished whose time is up. */
export function promotionOf(store: Store, website: Website): Promotion {
  const promotion = store.promotions.get(website.ownerId) ?? {
    settings: {
      baiduSite: '',
      baiduToken: '',
      indexNowKey: '',
      verificationFiles: [],
      verificationMetaTags: [],
      dnsTxtRecords: [],
    },
    version: 0,
    saves: new Set(),
    actions: [],
    pushed: new Set(),
  }
  store.promotions.set(website.ownerId, promotion)
  for (const action of promotion.actions) {
    const end = new Date(Date.parse(action.createdAt) + ACTION_MS)
    if (action.outcome || end > store.now()) continue
    action.outcome = { ...perform(website, promotion, action), completedAt: end.toISOString() }
  }
  return promotion
}

export function basisOf({ domain, published }: Website, { version }: Promotion): string {
  return JSON.stringify([version, domain, published?.revision])
}

/** Search platforms verify a domain's owner, which a subdomain of the platform doesn't have. */
export function ownDomain({ domain }: Website): string {
  return domain.endsWith(`.${PLATFORM_DOMAIN_SUFFIX}`) ? '' : domain
}

export function publicUrls(website: Website): string[] {
  const { published } = website
  if (!published || !ownDomain(website)) return []
  const pages = published.design?.pages.filter(({ slug }) => slug !== 'home') ?? []
  return [
    '',
    ...pages.map(({ slug }) => `pages/${slug}`),
    ...published.content.products.map(({ key }) => `products/${key}`),
    ...published.content.articles.map(({ id }) => `articles/${id}`),
  ].map((path) => `https://${website.domain}/${path}`)
}

function perform(website: Website, promotion: Promotion, { kind, pushAll }: PromotionAction) {
  const urls = publicUrls(website)
  const isLive = website.published !== undefined
  if (kind === 'readability') {
    return { status: 'succeeded', message: '官网体检已完成', readability: readabilityOf(website) }
  }
  if (!isLive) return { status: 'failed', message: '官网尚未发布，没有可访问的公开页面' }
  if (kind === 'check') {
    return { status: 'succeeded', message: '公开文件均可访问', sitemapOk: true, robotsOk: true }
  }
  if (kind === 'indexnow') {
    return { status: 'accepted', message: 'IndexNow 已接收，正在验证 Key', urlCount: urls.length }
  }
  const sent = urls.filter((url) => pushAll || !promotion.pushed.has(url))
  for (const url of sent) promotion.pushed.add(url)
  const message = sent.length > 0 ? `百度已接受 ${sent.length} 条链接` : '没有待推送的新链接'
  return { status: 'succeeded', message, urlCount: sent.length, acceptedCount: sent.length }
}

function readabilityOf({ published }: Website) {
  if (!published) return { reachability: { state: 'fail', reason: 'unpublished' } }
  const { profile, products } = published.content
  const textChars = [profile, ...products.map(({ text }) => text)]
    .join('')
    .replace(/<[^>]*>/gu, '').length
  return {
    reachability: { state: 'pass' },
    robots: { state: 'pass', blocked: [] },
    sitemap: { state: 'pass' },
    llms: { state: 'pass' },
    content: {
      state: textChars < CONTENT_THRESHOLD ? 'fail' : 'pass',
      textChars,
      threshold: CONTENT_THRESHOLD,
    },
    jsonLd: { state: 'unknown' },
  }
}
