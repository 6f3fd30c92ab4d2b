import type { Review } from './platform-content.ts'

/** What most management lists say of a post. */
export const REVIEW_WORDS: Record<Review, string> = {
  pending: '审核中',
  passed: '已发布',
  rejected: '未通过',
  removed: '已下线',
}
