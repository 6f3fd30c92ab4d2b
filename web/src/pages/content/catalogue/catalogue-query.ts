import { ConsoleApi } from '../../../api/index.ts'
import {
  checkArticleCatalogue,
  sourceFilterOf,
  type ArticlePage,
  type ArticleQuery,
} from '../../../contracts/content/article-catalogue.ts'
import type { ArticleRecord } from '../../../contracts/content/article.ts'
import type { GenerationState } from '../../../contracts/content/generation-state.ts'
import { ensure } from '../../../contracts/readers.ts'
import { checkRequestId } from '../../../domain/request-id.ts'
import type { Step } from '../../../session/session-scope.ts'
import { DEFAULT_PAGE_SIZE } from '../../../ui/lists/ListPagination.tsx'

export const ARTICLE_SOURCE_FILTERS = [
  { value: '', label: '全部' },
  { value: 'manual', label: '自由创作' },
  { value: 'command', label: '指令生成' },
  { value: 'quick', label: '快速生成' },
  { value: 'biomimic', label: '爆文仿生' },
  { value: 'website', label: '官网定时任务' },
] as const

export const ARTICLE_STATE_FILTERS = [
  { value: '', label: '全部状态' },
  { value: 'draft', label: '未同步' },
  { value: 'client', label: '已同步桌面端' },
  { value: 'website', label: '已推送官网' },
] as const

export const CATALOGUE_PAGE_SIZES = [10, 20, 50, 100]

/** The address is the page's state. What it gets wrong counts as not said. */
export function readCatalogueQuery(address: URLSearchParams): ArticleQuery {
  const page = address.get('page') ?? ''
  const pageSize = address.get('pageSize')
  return {
    page: /^[1-9]\d{0,6}$/u.test(page) && Number(page) <= 1_000_000 ? Number(page) : 1,
    pageSize: CATALOGUE_PAGE_SIZES.find((size) => String(size) === pageSize) ?? DEFAULT_PAGE_SIZE,
    search: address.get('search') ?? '',
    source:
      ARTICLE_SOURCE_FILTERS.find(({ value }) => value === address.get('source'))?.value ?? '',
    state: ARTICLE_STATE_FILTERS.find(({ value }) => value === address.get('state'))?.value ?? '',
  }
}

export function articleSourceLabel(article: ArticleRecord): string {
  const source = sourceFilterOf(article)
  return (
    ARTICLE_SOURCE_FILTERS.find(({ value }) => value !== '' && value === source)?.label ?? source
  )
}

export interface CataloguePage extends ArticlePage {
  /** The request whose articles these are, and how many of them are still there. */
  receipt?: { state: GenerationState; found: number }
}

/** Only the articles that the receipt names: other requests may have the same task name. */
export async function loadReceiptPage(
  step: Step,
  requestId: string,
  query: ArticleQuery,
): Promise<CataloguePage> {
  const state = await step(() => ConsoleApi.articleRequest(checkRequestId(requestId)))
  ensure(state.requestId === requestId, '返回回执不属于原生成任务，请重新读取')
  const articles = await step(() => ConsoleApi.articlesByIds(state.articleIds))
  const own = articles.filter(({ id }) => state.articleIds.includes(id))
  return { ...checkArticleCatalogue(own, query), receipt: { state, found: own.length } }
}
