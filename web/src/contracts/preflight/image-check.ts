/*
 * Reads the result of an image check over at most 50 articles and refuses one that contradicts
 * itself. The policy is read once for the whole check and handed to each article, where it sets
 * the byte limit that a ready article has to keep.
 */
import { isWhole } from '#bridge/shapes.ts'
import { isImagePolicy, type ImagePolicy } from '../publishing/creation-options.ts'
import {
  PREFLIGHT_INVALID,
  readArticleId,
  readDigest,
  readList,
  readReady,
  readText,
} from './preflight-members.ts'
import { ensure, requireObject } from '../readers.ts'

/** Whether the images of the articles stay within what one publication can carry. */
export interface ImageCheck {
  version: 1
  policy: ImagePolicy
  checks: ArticleImages[]
}

interface ArticleImages {
  articleId: string
  count: number
  bytes: number
  ready: boolean
  issues: string[]
  review: string
}

const MAX_IMAGES = 20
const MAX_BYTES = 8 * 1024 * 1024

export function readImageCheck(value: unknown): ImageCheck {
  const { version, policy, checks } = requireObject(value, PREFLIGHT_INVALID)
  ensure(version === 1 && isImagePolicy(policy), '发布配图检查协议无效')
  return { version, policy, checks: readList(checks, 50, (entry) => readArticle(entry, policy)) }
}

function readArticle(value: unknown, policy: ImagePolicy): ArticleImages {
  const check = requireObject(value, PREFLIGHT_INVALID)
  const { count, bytes } = check
  // Articles that aren't ready may be over the limits; these bounds only catch nonsense.
  ensure(isWhole(count, 0, 1_000_000) && isWhole(bytes, 0, 16 * 1024 * 1024), '发布配图计数无效')
  const issues = readList(check.issues, 20, (issue) => readText(issue, 1000))
  // Read after the issues, because ready must be true exactly when there are none.
  const ready = readReady(check.ready, issues)
  const maxBytes = policy === 'text-only' ? 0 : MAX_BYTES
  // The limits bind ready articles only, so 30 images pass with ready false. Under text-only a
  // ready article may still count up to 20 images, but with 0 bytes.
  ensure(!ready || (count <= MAX_IMAGES && bytes <= maxBytes), '发布配图检查结果不一致')
  return {
    articleId: readArticleId(check.articleId),
    count,
    bytes,
    ready,
    issues,
    review: readDigest(check.review),
  }
}
