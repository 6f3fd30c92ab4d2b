import { isRecord } from '#bridge/shapes.ts'
import { findJson } from '../../../core/foreign-data.ts'
import {
  isButForNumbers,
  normalizePublishingText,
} from '../../../publishing/content/publishing-text.ts'
import { workAddress } from '../douyin-addresses.ts'
import type { MediaKind, WorkFields } from '../douyin-commands.ts'
import {
  parseCreateTimeMs,
  extractStringAwemeId,
  workState,
  type WorkRecord,
  type WorkState,
} from './douyin-work-record.ts'

/** The platform's clock isn't this computer's. */
const TOLERANCE_MS = 120_000

export interface ExpectedWork extends WorkFields {
  mediaKind: MediaKind
  imageCount: number
  sinceMs: number
  nowMs: number
  /** What the platform answered to the publish click. No other work counts then. */
  awemeId?: string
}

interface FoundWork {
  state: WorkState
  titleMatched: true
  submittedAt: number
  awemeId: string
  /** Only of a published work. */
  url?: string
}

export type DouyinCreatorWorkMatch =
  | FoundWork
  | { state: 'ambiguous' | 'not-found' | 'unreadable' | 'invalid-expected' }

/** The id that the platform has given a work that it took. */
export function findCreatedWorkId(body: string): string | undefined {
  const reply = findJson(body)
  if (!isRecord(reply) || reply.status_code !== 0) return undefined
  return (
    (isRecord(reply.aweme) ? extractStringAwemeId(reply.aweme) : undefined) ??
    extractStringAwemeId(reply)
  )
}

/** Only then is it sure that the platform has taken nothing. */
export function refusesWork(body: string): boolean {
  const reply = findJson(body)
  return isRecord(reply) && typeof reply.status_code === 'number' && reply.status_code !== 0
}

/** The bodies come newest first; of a work that several list, the newest tells. */
export function matchDouyinWorkListBodies(
  bodies: readonly string[],
  expected: ExpectedWork,
): DouyinCreatorWorkMatch {
  const replies = bodies.map(findJson).filter((reply) => reply !== undefined)
  if (replies.length === 0) return { state: 'unreadable' }
  const { title, sinceMs, nowMs } = expected
  if (!normalizePublishingText(title) || ![sinceMs, nowMs].every(Number.isFinite)) {
    return { state: 'invalid-expected' }
  }

  const seen = new Set<string>()
  const found: FoundWork[] = []
  for (const work of replies.flatMap(listedWorks)) {
    const [awemeId, submittedAt] = [extractStringAwemeId(work), parseCreateTimeMs(work)]
    if (!awemeId || !submittedAt || seen.has(awemeId)) continue
    seen.add(awemeId)
    const isDated = submittedAt >= sinceMs - TOLERANCE_MS && submittedAt <= nowMs + TOLERANCE_MS
    if (!isDated || awemeId !== (expected.awemeId ?? awemeId) || !isAlike(work, expected)) continue
    const state = workState(work)
    const link = state === 'published-record' && { url: workAddress(expected.mediaKind, awemeId) }
    found.push({ state, titleMatched: true, submittedAt, awemeId, ...link })
  }
  return chooseAmong(found)
}

/** A hidden or deleted work beside a live one is an earlier try. */
function chooseAmong(found: readonly FoundWork[]): DouyinCreatorWorkMatch {
  const active = found.filter(({ state }) => state !== 'not-published')
  if (active.length > 1) return { state: 'ambiguous' }
  return active[0] ?? (found.length === 1 ? found[0] : undefined) ?? { state: 'not-found' }
}

function listedWorks(reply: unknown): WorkRecord[] {
  if (!isRecord(reply) || reply.status_code !== 0) return []
  const list: unknown[] = [reply.aweme_list, reply.items].find(Array.isArray) ?? []
  return list.filter(isRecord)
}

function isAlike(work: WorkRecord, expected: ExpectedWork): boolean {
  const listedImages = Array.isArray(work.images) ? work.images.length : 0
  const { imageCount } = expected
  const hasOtherImages = imageCount > 0 && listedImages > 0 && listedImages !== imageCount
  return !hasOtherImages && hasText(work, expected)
}

/** The platform's `desc` is the description, with or without the title before it. */
function hasText(work: WorkRecord, expected: WorkFields): boolean {
  const [title, caption] = [comparable(expected.title), comparable(expected.caption)]
  const workTitle = comparable(work.item_title || work.title || work.preview_title)
  const description = comparable(work.desc)
  if (!caption) {
    const beginsWithTitle = ['。', '#'].some((sign) => description.startsWith(title + sign))
    return workTitle === title || description === title || beginsWithTitle
  }
  const isOneOf = (texts: string[]) => texts.some((text) => isButForNumbers(description, text))
  const joined = [`${title}。${caption}`, title + caption]
  if (!workTitle) return isOneOf(joined)
  const hasCaption =
    description === '' || isOneOf([caption, ...joined]) || comparable(work.caption) === caption
  return workTitle === title && hasCaption
}

function comparable(value: unknown): string {
  return typeof value === 'string' ? normalizePublishingText(value) : ''
}
