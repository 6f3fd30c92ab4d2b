/** One work as the creator centre's own answers describe it. Every member may be missing. */
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { DOUYIN } from '../../../core/settings/platforms.ts'

export type WorkRecord = Record<string, unknown>
export type WorkState = 'published-record' | 'pending-review' | 'review-rejected' | 'not-published'

const ID_MEMBERS = [
  'aweme_id',
  'item_id_str',
  'item_id_string',
  'group_id_str',
  'id_str',
  'item_id',
  'id',
]
const SHARE_HOSTS: readonly string[] = [DOUYIN.workHost, DOUYIN.shareHost]
const SHARE_PATH = /^(?:\/share)?\/(?:note|video)\/(\d{10,30})\/?$/u
const REJECTED_VALUES = [22, 23, 144]
const REJECTED_REVIEWS = [1, 2, 6, 20]
const IN_REVIEW_VALUE = 141
const RESTRICTIONS = ['is_private', 'self_see', 'part_see', 'reviewed_friend_see']

/** Only texts count: an id that came as a number has lost its last digits. */
export function extractStringAwemeId(work: WorkRecord): string | undefined {
  const named = [membersOf(work.status).aweme_id, ...ID_MEMBERS.map((name) => work[name])].find(
    (id): id is string => typeof id === 'string' && /^\d{10,30}$/u.test(id),
  )
  return named ?? sharedId(work.share_url) ?? sharedId(membersOf(work.share_info).share_url)
}

/** The platform counts in seconds in some answers, and in milliseconds in others. */
export function parseCreateTimeMs({ create_time: time }: WorkRecord): number | undefined {
  const count = typeof time === 'string' && /^\d{9,16}$/u.test(time) ? Number(time) : time
  if (typeof count !== 'number' || !Number.isSafeInteger(count) || count <= 0) return undefined
  return count > 1e12 ? count : count * 1000
}

export function workState(work: WorkRecord): WorkState {
  const { status } = work
  if (!isRecord(status) || isScheduled(work) || isSet(status.is_delete)) return 'not-published'

  const value = Number(work.status_value)
  const reviews = [
    membersOf(work.review_struct).status,
    membersOf(status.review_result).review_status,
  ]
  const isRejected =
    isSet(status.is_prohibited) ||
    REJECTED_VALUES.includes(value) ||
    reviews.some((review) => REJECTED_REVIEWS.includes(Number(review)))
  if (isRejected) return 'review-rejected'
  if (!isSet(status.reviewed) && (isSet(status.in_reviewing) || value === IN_REVIEW_VALUE)) {
    return 'pending-review'
  }
  const isRestricted =
    RESTRICTIONS.some((name) => isSet(status[name])) || Boolean(Number(status.private_status))
  return isRestricted || Object.keys(status).length === 0 ? 'not-published' : 'published-record'
}

function isScheduled(work: WorkRecord): boolean {
  const { public_time: time, status } = membersOf(work.timer)
  return Number(time) > 0 && status !== undefined && status !== null && Number(status) !== 1
}

function sharedId(address: unknown): string | undefined {
  if (typeof address !== 'string' || !URL.canParse(address)) return undefined
  const { protocol, host, pathname } = new URL(address)
  return protocol === 'https:' && SHARE_HOSTS.includes(host)
    ? SHARE_PATH.exec(pathname)?.[1]
    : undefined
}

function isSet(flag: unknown): boolean {
  return flag === true || flag === 1
}
