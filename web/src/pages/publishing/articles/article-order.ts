import type { ArticleRow } from './article-rows.ts'

export const ARTICLE_FILTERS: {
  label: string
  keeps: (row: ArticleRow) => boolean
  warns?: true
}[] = [
  { label: '全部文章', keeps: () => true },
  { label: '尚未发表', keeps: (row) => row.published === 0 },
  { label: '已发表', keeps: (row) => row.published > 0 },
  { label: '需要处理', keeps: (row) => row.attention > 0, warns: true },
]

export const ARTICLE_SORT_OPTIONS = [
  { key: 'unpublished', label: '未发表优先' },
  { key: 'activity', label: '最近发布/待处理' },
  { key: 'created', label: '生成时间' },
] as const

export type ArticleSort = (typeof ARTICLE_SORT_OPTIONS)[number]['key']

/** A row's rank, then two times that decide within it. The larger comes first. */
type Weights = [rank: number, first: number, second: number]

const WEIGHTS: Record<ArticleSort, (row: ArticleRow) => Weights> = {
  created: (row) => [0, row.createdAt, row.recency],
  unpublished(row) {
    if (row.published === 0 && row.attention === 0) return [3, row.recency, row.createdAt]
    if (row.published === 0) return [2, row.latestActivityAt, row.recency]
    if (row.attention > 0) return [1, row.latestAttentionAt, row.latestPublishedAt]
    return [0, row.latestPublishedAt, row.recency]
  },
  activity(row) {
    if (row.attention > 0) return [2, row.latestAttentionAt, row.recency]
    const latest = row.latestPublishedAt || row.latestActivityAt
    return latest ? [1, latest, row.recency] : [0, row.recency, row.createdAt]
  },
}

export function sortArticleRows(rows: readonly ArticleRow[], sort: ArticleSort): ArticleRow[] {
  return rows
    .map((row) => ({ row, weights: WEIGHTS[sort](row) }))
    .toSorted(compareArticleRows)
    .map(({ row }) => row)
}

interface Weighed {
  row: ArticleRow
  weights: Weights
}

function compareArticleRows(a: Weighed, b: Weighed): number {
  return (
    b.weights[0] - a.weights[0] ||
    b.weights[1] - a.weights[1] ||
    b.weights[2] - a.weights[2] ||
    a.row.article.id.localeCompare(b.row.article.id)
  )
}
