import { parseAmountCents } from '../../../contracts/funds/money.ts'
import type { MediaCategory } from '../../../contracts/official-media/labels.ts'
import { DEFAULT_PAGE_SIZE } from '../../../ui/lists/ListPagination.tsx'
import {
  AI_INCLUSION_OPTIONS,
  AREA_OPTIONS,
  CHANNEL_TYPE_OPTIONS,
  INCLUSION_OPTIONS,
  PORTAL_TYPE_OPTIONS,
  SELF_MEDIA_PLATFORM_OPTIONS,
  V_BADGE_OPTIONS,
  YES_NO_LABELS,
  type FacetOptions,
} from './facet-options.ts'
import { TIER_DISPLAY_LABELS } from './media-texts.ts'

/** In the order of the query. An empty text filters nothing. */
const NO_FILTER = {
  keyword: '',
  area: '',
  channel: '',
  portal: '',
  inclusion: '',
  link: '',
  contact: '',
  weekend: '',
  ai: '',
  remark: '',
  priceMin: '',
  priceMax: '',
  official: '',
  vFlag: '',
  tier: '',
}

export type CatalogFilters = typeof NO_FILTER & { page: number; limit: number; sort: string }

export function defaultCatalogFilters(
  category: MediaCategory,
  limit = DEFAULT_PAGE_SIZE,
): CatalogFilters {
  return { page: 1, limit, ...NO_FILTER, sort: category === 'wemedia' ? 'price-asc' : 'authority' }
}

export function isUnfiltered(filters: CatalogFilters, category: MediaCategory): boolean {
  const defaults = defaultCatalogFilters(category, filters.limit)
  return JSON.stringify({ ...filters, page: 1 }) === JSON.stringify(defaults)
}

export interface Facet {
  label: string
  field: keyof typeof NO_FILTER
  options: FacetOptions
  /** Unless given, every category has it. */
  of?: MediaCategory[]
}

const YES_NO = Object.entries(YES_NO_LABELS)

/** The facets above the price range. */
export const KIND_FACETS: readonly Facet[] = [
  {
    label: '媒体级别',
    field: 'tier',
    options: Object.entries(TIER_DISPLAY_LABELS),
    of: ['news', 'overseas'],
  },
  { label: '频道类型', field: 'channel', options: CHANNEL_TYPE_OPTIONS, of: ['news', 'overseas'] },
  { label: '自媒体平台', field: 'channel', options: SELF_MEDIA_PLATFORM_OPTIONS, of: ['wemedia'] },
  { label: '门户类型', field: 'portal', options: PORTAL_TYPE_OPTIONS, of: ['news'] },
  { label: '所属区域', field: 'area', options: AREA_OPTIONS, of: ['news', 'wemedia'] },
  { label: '收录效果', field: 'inclusion', options: INCLUSION_OPTIONS, of: ['news'] },
]

/** And those below it. */
export const SERVICE_FACETS: readonly Facet[] = [
  { label: '可发内链', field: 'link', options: YES_NO },
  { label: '可发联系方式', field: 'contact', options: YES_NO },
  { label: '周末可发', field: 'weekend', options: YES_NO },
  { label: '大V认证', field: 'vFlag', options: V_BADGE_OPTIONS, of: ['wemedia'] },
  { label: '官方/机构认证', field: 'official', options: YES_NO, of: ['wemedia'] },
  { label: 'AI收录', field: 'ai', options: AI_INCLUSION_OPTIONS },
]

/** The typed bounds as filters; nothing when they are no range. Either may be blank. */
export function parsePriceRange(typed: { priceMin: string; priceMax: string }) {
  const priceMin = typed.priceMin.trim()
  const priceMax = typed.priceMax.trim()
  const isBound = (text: string) => /^(?:(?:0|[1-9]\d{0,6})(?:\.\d{1,2})?)?$/u.test(text)
  if (!isBound(priceMin) || !isBound(priceMax)) return undefined
  if (priceMin && priceMax && parseAmountCents(priceMin, true) > parseAmountCents(priceMax, true)) {
    return undefined
  }
  return { priceMin, priceMax }
}
