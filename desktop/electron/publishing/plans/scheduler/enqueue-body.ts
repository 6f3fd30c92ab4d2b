/** What a round asks of the service: first to check its articles, then to make tasks of them. */
import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { contentHash } from '../../content/content-hash.ts'
import type { PlanArticle } from '../plan-replies.ts'
import type { DraftBody, EnqueueBody, Plan, QueueImagePolicy } from '../plan.ts'
import { digest } from '../plan-values.ts'

type Check = Record<string, unknown>

/** Nothing when an article would go to Sohu without a declaration. */
export function draftBody(
  articles: PlanArticle[],
  { config, members, sourceReview }: Pick<Plan, 'config' | 'members' | 'sourceReview'>,
  imagePolicy: QueueImagePolicy,
): DraftBody | undefined {
  const body: DraftBody = {
    imagePolicy,
    contentIds: articles.map(({ id }) => id),
    platformAccounts: members.map(({ id }) => id),
    declareAI: config.declareAI,
    sourceReview,
    accountReview: digest(
      members.map(({ id, platformKey, accountId }) => [id, platformKey, accountId]),
    ),
  }
  const platforms = new Set(members.map(({ platformKey }) => platformKey))
  if (platforms.has('sohu')) {
    body.sohuDeclarations = articles.map(({ id, isGenerated }) => ({
      articleId: id,
      declaration: isGenerated || config.declareAI ? 'ai' : config.sohuDeclaration,
    }))
    if (body.sohuDeclarations.some(({ declaration }) => !declaration)) return undefined
  }
  if (platforms.has('xiaohongshu')) {
    body.platformTitles = articles.map(({ id, title, content }) => ({
      articleId: id,
      platformKey: 'xiaohongshu',
      title: title.trim(),
      sourceContentHash: contentHash(title, content),
    }))
  }
  return body
}

/** Nothing unless the preflight has found exactly these articles ready, as we have read them. */
export function checkedBody(
  reply: unknown,
  articles: PlanArticle[],
  draft: DraftBody,
): EnqueueBody | undefined {
  if (!isRecord(reply) || !isSha256(reply.fingerprint)) return undefined
  const { checks, imageCheck, titleChecks, publicationReview, fingerprint } = reply
  const isUnchanged = articles.every(({ id, title, content }) =>
    findReady(checks, articles, id, { contentHash: contentHash(title, content) }),
  )
  const images = isRecord(imageCheck) && imageCheck.version === 1 ? imageCheck : {}
  const hasImagesChecked =
    images.policy === draft.imagePolicy &&
    articles.every(({ id }) => findReady(images.checks, articles, id))
  if (!isUnchanged || !hasImagesChecked) return undefined
  if (!draft.platformTitles) return { ...draft, materialReview: fingerprint }

  const hasTitlesChecked = draft.platformTitles.every(({ articleId, title, ...source }) =>
    findReady(titleChecks, articles, articleId, { ...source, finalTitle: title }),
  )
  if (!hasTitlesChecked || !isSha256(publicationReview)) return undefined
  return { ...draft, publicationReview, materialReview: fingerprint }
}

/** Whether the preflight has found pictures in every article. */
export function hasImages(reply: unknown): boolean {
  const checks = membersOf(reply).checks
  const isIllustrated = (check: unknown) => {
    const images = isRecord(check) && isRecord(check.materials) && check.materials.images
    return Array.isArray(images) && images.length > 0
  }
  return Array.isArray(checks) && checks.every(isIllustrated)
}

/** In a list with as many entries as there are articles, the article's, if it is ready and as expected. */
function findReady(
  checks: unknown,
  articles: PlanArticle[],
  articleId: string,
  expected: Check = {},
): Check | undefined {
  if (!Array.isArray(checks) || checks.length !== articles.length) return undefined
  const wanted = Object.entries({ ...expected, articleId, ready: true })
  return checks.filter(isRecord).find((check) => wanted.every(([key, is]) => check[key] === is))
}
