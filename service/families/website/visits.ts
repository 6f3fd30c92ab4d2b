import { Hono } from 'hono'
import type { ServiceContext, ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { beijingDay, lastDays } from '../../support/beijing-time.ts'
import { ownWebsite } from './website-records.ts'

export interface Visit {
  ownerId: string
  visitor: string
  created_at: string
  visitor_type: 'human' | 'ai_crawler' | 'crawler'
  ai_engine: string
  source_type: string
  source_host: string
  page_type: string
  path: string
}

const DAYS = 30
const RECENT_MAX = 50
const PAGE_TYPES: Record<string, string> = { home: 'home', products: 'product', articles: 'news' }

export function routes(store: Store) {
  return new Hono<ServiceEnv>().get('/website/analytics', (c) => {
    const { ownerId } = ownWebsite(c, store)
    const days = lastDays(store.now(), DAYS)
    const visits = store.siteVisits
      .filter((visit) => visit.ownerId === ownerId && days.includes(beijingDay(visit.created_at)))
      .toSorted((a, b) => b.created_at.localeCompare(a.created_at))
    const { ai_crawler: aiCrawler, ...totals } = countKinds(visits)
    const ofKind = (kind: string) => visits.filter(({ visitor_type }) => visitor_type === kind)
    const trend = days.map((date) => ({
      date,
      ...countKinds(visits.filter(({ created_at }) => beijingDay(created_at) === date)),
    }))

    return c.json({
      totals: {
        ...totals,
        aiCrawler,
        uniqueVisitors: new Set(visits.map(({ visitor }) => visitor)).size,
      },
      trend: visits.length > 0 ? trend : [],
      sources: ranking(ofKind('human'), ['source_type', 'source_host']),
      aiEngines: ranking(ofKind('ai_crawler'), ['ai_engine']),
      pages: ranking(visits, ['page_type']),
      recent: visits.slice(0, RECENT_MAX),
    })
  })
}

/** Notes that a page of a published site was shown. Only browsers come here, each known by its name. */
export function countVisit(c: ServiceContext, store: Store, ownerId: string, page: string): void {
  const referrer = c.req.header('referer') ?? ''
  const host = URL.canParse(referrer) ? new URL(referrer).host : ''
  const isReferred = host !== '' && host !== new URL(c.req.url).host
  store.siteVisits.push({
    ownerId,
    visitor: c.req.header('user-agent') ?? '',
    created_at: store.now().toISOString(),
    visitor_type: 'human',
    ai_engine: '',
    source_type: isReferred ? 'referral' : 'direct',
    source_host: isReferred ? host : '',
    page_type: PAGE_TYPES[page.split('/')[0]!] ?? 'page',
    path: page === 'home' ? '/' : `/${page}`,
  })
}

function countKinds(visits: readonly Visit[]) {
  const counts = { total: visits.length, human: 0, ai_crawler: 0, crawler: 0 }
  for (const { visitor_type } of visits) counts[visitor_type] += 1
  return counts
}

/** How many visits agree in these members, the most frequent first. */
function ranking(visits: readonly Visit[], members: (keyof Visit)[]) {
  const rows = new Map<string, { visits: number }>()
  for (const visit of visits) {
    const values = Object.fromEntries(members.map((member) => [member, visit[member]]))
    const key = JSON.stringify(values)
    rows.set(key, { ...values, visits: (rows.get(key)?.visits ?? 0) + 1 })
  }
  return [...rows.values()].toSorted((a, b) => b.visits - a.visits)
}
