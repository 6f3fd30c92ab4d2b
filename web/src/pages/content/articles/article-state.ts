import type { ArticleRecord } from '../../../contracts/content/article.ts'

export const ARTICLE_LIST_PATH = '/generation/articles'

export function articlePath(articleId: string): string {
  return `/generation/${encodeURIComponent(articleId)}`
}

/** An article that is out can't be edited or deleted until it is taken back. */
export function isLocked({ clientConfirmed, websitePublished }: ArticleRecord): boolean {
  return clientConfirmed || websitePublished
}

/** Where the article has gone; empty while it is a draft. */
export function releaseLabel({ clientConfirmed, websitePublished }: ArticleRecord): string {
  if (websitePublished) return '已推送官网'
  return clientConfirmed ? '已同步桌面端' : ''
}
