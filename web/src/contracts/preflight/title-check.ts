/*
 * Works out the weight of a title under Xiaohongshu's rule and holds the service's title check
 * against it. The weight is computed again from the final title, so a reply passes only if both
 * sides measure alike, whether or not the title is ready. A ready title must also be fit to
 * publish.
 */
import {
  PREFLIGHT_INVALID,
  readArticleId,
  readDigest,
  readList,
  readReady,
  readText,
} from './preflight-members.ts'
import { ensure, requireObject } from '../readers.ts'
import { isVisible, LONE_SURROGATE } from '../text-rules.ts'

/** How Xiaohongshu measures titles. The service names the rule that it applied. */
const XHS_TITLE_RULE = 'xhs-final-weight40-v1'
export const XHS_TITLE_WEIGHT_LIMIT = 40

/** Chinese characters weigh 2, ASCII ones 1; the platform makes an exception for "^". */
export function xhsTitleWeight(title: string): number {
  let weight = 0
  // Goes by UTF-16 units, not by characters, so an emoji made of a surrogate pair counts twice and
  // weighs 4.
  for (let index = 0; index < title.length; index += 1) {
    weight += title.charCodeAt(index) > 127 || title[index] === '^' ? 2 : 1
  }
  return weight
}

/** Whether the title that an article gets on Xiaohongshu fits there. */
export interface TitleCheck {
  articleId: string
  platformKey: 'xiaohongshu'
  sourceTitle: string
  sourceContentHash: string
  finalTitle: string
  rule: typeof XHS_TITLE_RULE
  weight: number
  limit: typeof XHS_TITLE_WEIGHT_LIMIT
  ready: boolean
  issues: string[]
}

export function readTitleCheck(value: unknown): TitleCheck {
  const check = requireObject(value, PREFLIGHT_INVALID)
  const { platformKey, rule, weight, limit } = check
  const finalTitle = readText(check.finalTitle, 4096)
  ensure(
    platformKey === 'xiaohongshu' &&
      rule === XHS_TITLE_RULE &&
      limit === XHS_TITLE_WEIGHT_LIMIT &&
      weight === xhsTitleWeight(finalTitle),
    '最终标题预检规则或计数无效',
  )
  const issues = readList(check.issues, 10, (issue) => readText(issue, 1000))
  // Ready must agree with the issues before the next check may rely on it.
  const ready = readReady(check.ready, issues)
  // A title that isn't ready may be too heavy, such as 21 Chinese characters weighing 42, but
  // white space at either end is refused in both cases.
  ensure(
    finalTitle === finalTitle.trim() && (!ready || isPublishable(finalTitle)),
    '最终标题预检内容无效',
  )
  return {
    articleId: readArticleId(check.articleId),
    platformKey,
    sourceTitle: readText(check.sourceTitle, 4096),
    sourceContentHash: readDigest(check.sourceContentHash),
    finalTitle,
    rule,
    weight,
    limit,
    ready,
    issues,
  }
}

function isPublishable(title: string): boolean {
  return (
    xhsTitleWeight(title) <= XHS_TITLE_WEIGHT_LIMIT &&
    isVisible(title) &&
    !LONE_SURROGATE.test(title)
  )
}
