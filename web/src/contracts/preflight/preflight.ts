/*
 * Reads the preflight reply as a whole and makes sure that its parts speak of the same articles.
 * The material checks come first and are indexed by article. That map is then the yardstick for
 * titles, schedule and images, which are read by their own parsers before being compared with it.
 * A disagreement throws, so the caller gets a consistent reply or none.
 */
import { readImageCheck, type ImageCheck } from './image-check.ts'
import { readMaterialCheck, type MaterialCheck } from './material-check.ts'
import {
  blockedQualificationWarnings,
  type QualificationWarning,
} from '../media/platform-account.ts'
import { PREFLIGHT_INVALID, readDigest, readList } from './preflight-members.ts'
import { ensure, isMissing, requireObject } from '../readers.ts'
import { parseSchedulePreview, type SchedulePreview } from '../publishing/schedule-preview.ts'
import { readTitleCheck, type TitleCheck } from './title-check.ts'

/**
 * What the service finds about a selection of articles before tasks are created for them. The
 * creation carries the digests back, which proves that the user saw these very results.
 */
export interface MaterialPreflightReply {
  checks: MaterialCheck[]
  /** The digest of the material checks. */
  fingerprint: string
  titleChecks: TitleCheck[]
  /** The digest of the title checks; empty without any. */
  publicationReview: string
  schedule?: SchedulePreview
  imageCheck?: ImageCheck
  qualificationWarnings: QualificationWarning[]
}

const MAX_ARTICLES = 50

export function parseMaterialPreflight(value: unknown): MaterialPreflightReply {
  const reply = requireObject(value, PREFLIGHT_INVALID)
  // Tested before any list is read, so that a reply without these two members gets the request to
  // upgrade rather than a complaint about a list.
  ensure(
    Object.hasOwn(reply, 'titleChecks') && Object.hasOwn(reply, 'publicationReview'),
    '当前服务尚不支持明确平台标题，请升级服务后重新检查',
  )
  const checks = readList(reply.checks, MAX_ARTICLES, readMaterialCheck)
  const articles = byArticle(checks, '素材预检文章重复')
  const titleChecks = readTitleChecks(reply.titleChecks, articles)
  const hasTitles = titleChecks.length > 0
  // Without titles the digest must be the empty text; with them, readDigest below refuses an empty
  // one.
  ensure(hasTitles || reply.publicationReview === '', '无标题预检时不能携带标题确认摘要')
  // A missing schedule or image check is left out altogether instead of being set to undefined.
  return {
    checks,
    titleChecks,
    ...(isMissing(reply.schedule) ? {} : { schedule: readSchedule(reply.schedule, articles) }),
    ...(isMissing(reply.imageCheck) ? {} : { imageCheck: readImages(reply.imageCheck, articles) }),
    fingerprint: readDigest(reply.fingerprint),
    publicationReview: hasTitles ? readDigest(reply.publicationReview) : '',
    qualificationWarnings: blockedQualificationWarnings(reply.qualificationWarnings),
  }
}

type Articles = ReadonlyMap<string, MaterialCheck>

function readTitleChecks(value: unknown, articles: Articles): TitleCheck[] {
  const checks = readList(value, MAX_ARTICLES, readTitleCheck)
  // Called for its duplicate check alone, so the map is discarded.
  byArticle(checks, '标题预检文章重复')
  for (const { articleId, sourceTitle, sourceContentHash } of checks) {
    const source = articles.get(articleId)
    // An unknown article gives undefined, which equals no title, so it is refused here too.
    ensure(
      source?.title === sourceTitle && source.contentHash === sourceContentHash,
      '标题与素材预检来源不一致',
    )
  }
  return checks
}

function readSchedule(value: unknown, articles: Articles): SchedulePreview {
  const schedule = parseSchedulePreview(value)
  // Checked one way only: each row needs a known article, but an article without a row passes
  // here.
  ensure(
    schedule.rows.every(({ articleId }) => articles.has(articleId)),
    '排期与素材预检文章不一致',
  )
  return schedule
}

function readImages(value: unknown, articles: Articles): ImageCheck {
  const message = '配图检查文章范围不一致'
  const images = readImageCheck(value)
  const checked = byArticle(images.checks, message)
  // Equal size and no unknown id make the two sets the same. Images for only one of two articles
  // are refused.
  ensure(
    checked.size === articles.size && [...checked.keys()].every((id) => articles.has(id)),
    message,
  )
  return images
}

/** The checks by article. None may have two. */
function byArticle<T extends { articleId: string }>(
  checks: readonly T[],
  message: string,
): Map<string, T> {
  // A repeated id overwrites its entry, so two checks of a1 give a size of 1 against a length of
  // 2.
  const articles = new Map(checks.map((check) => [check.articleId, check]))
  ensure(articles.size === checks.length, message)
  return articles
}
