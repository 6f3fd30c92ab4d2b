/*
 * Checks a reading of a list against the page itself before it counts. The named node leads to the
 * element that holds the title, and from there the search climbs until one ancestor holds a single
 * time. If either is lacking, the answer is not-found. A link and a clickable box are added only
 * for a published record. The page is read and never changed.
 */
import { beijingDay, readBeijingTime } from '../../core/beijing-time.ts'
import { all, ancestorsOf, isLeaf } from '../../page/elements.ts'
import { boxOf } from '../../page/hit-test.ts'
import { canonicalText } from '../../page/page-text.ts'
import { HANDOFF_NOTICE } from '../../page/visibility.ts'
import { hitAtCentre } from './hit-point.ts'
import { findNode, shownText, topBoxOf } from './marked-nodes.ts'

const NO_RECORDS = `[contenteditable="true"], textarea, ${HANDOFF_NOTICE}`
const MAX_LEVELS = 7
const MAX_RECORD_CHARS = 3000
const MINUTE_MS = 60_000
/**
 * The lookahead splits a day from a time that follows without a space: in 2025/3/708:15 the day
 * can't be 70, because 8:15 lacks a digit, so it becomes 7.
 */
const LOOSE_DATE =
  /^(?:(\d{4})[年./](\d{1,2})[月./](\d{1,2})日?|(\d{1,2})月(\d{1,2})日)(?=\d\d:\d\d)/u

export interface Classification {
  nodeId?: number
  timestampNodeId?: number
  urlNodeId?: number
  resultState: string
  expectedTitle: string
  now: number
}

/** The service's reading of a list counts only for a record with exactly this title and one time. */
export function aiAssistVerifyResultClassification(input: Classification) {
  const { resultState: state } = input
  const title = findTitle(findNode(input.nodeId), canonicalText(input.expectedTitle))
  // A current time of zero falls back to the clock.
  const record =
    title && findRecord(title, findNode(input.timestampNodeId), input.now || Date.now())
  if (!record || state === 'not-found') return { recheckVersion: 1, state: 'not-found' }
  const { row, submittedAt } = record
  return {
    recheckVersion: 1,
    state,
    titleMatched: true,
    submittedAt,
    evidence: 'matching-management-row',
    ...(state === 'published-record' && waysToPost(title, row, findNode(input.urlNodeId))),
  }
}

function findTitle(named: HTMLElement | undefined, wanted: string): HTMLElement | undefined {
  if (!named || !wanted || named.closest(NO_RECORDS)) return undefined
  // Without closing punctuation the title must be followed by a full stop, or 春游 would also match
  // 春游攻略.
  const endsSentence = /[！？!?；;：:—…]$/u.test(wanted)
  // The innermost, because lists wrap a title and its time in one cell.
  return [named, ...all(named, '*')].findLast((element) => {
    const text = wordsOf(element)
    return text === wanted || text.startsWith(endsSentence ? wanted : `${wanted}。`)
  })
}

/**
 * The nearest ancestor with one distinct time is the record. Two times mean that the climb has
 * reached other records too, so it gives up instead of choosing.
 */
function findRecord(title: HTMLElement, namedTime: HTMLElement | undefined, now: number) {
  for (const row of ancestorsOf(title, MAX_LEVELS)) {
    if (canonicalText(row.textContent).length > MAX_RECORD_CHARS) break
    const cells = all(row, '*').filter((cell) => isLeaf(cell) && !title.contains(cell))
    // The named time may have children and so be missing among the leaves. If it is there already,
    // the set below merges the two equal numbers.
    if (namedTime && row.contains(namedTime)) cells.push(namedTime)
    const [submittedAt, another] = new Set(cells.flatMap((cell) => readTime(cell, now) ?? []))
    if (another !== undefined) break
    if (submittedAt !== undefined) return { row, submittedAt }
  }
  return undefined
}

function readTime(cell: HTMLElement, now: number): number | undefined {
  const text = wordsOf(cell).replace(/^(?:创建于|发布于|投稿于)/u, '')
  if (text === '刚刚') return now - (now % MINUTE_MS)
  const [date, ...numbers] = LOOSE_DATE.exec(text) ?? []
  if (!date) return readBeijingTime(text, now, 'after-today')
  // For 3月7日08:15 the first three groups are undefined, so the year is the current one in Beijing,
  // and padding gives 03 and 07.
  const [year = beijingDay(now).slice(0, 4), ...rest] = numbers
  const monthAndDay = rest.filter(Boolean).map((number) => number.padStart(2, '0'))
  return readBeijingTime([year, ...monthAndDay].join('-') + text.slice(date.length), now)
}

function waysToPost(title: HTMLElement, row: HTMLElement, namedLink: HTMLElement | undefined) {
  const link = namedLink ?? title.closest('a[href]') ?? row.querySelector('a[href]')
  const address = link?.matches('a[href]') && row.contains(link) && (link as HTMLAnchorElement).href
  const { width, height } = boxOf(title)
  // Outside the viewport nothing is hit, and the title then counts as reachable.
  const hit = hitAtCentre(title) ?? title
  const canBeHit = width > 0 && height > 0 && (title.contains(hit) || hit.contains(title))
  return {
    ...(address && { url: address.replace(/^http:\/\//iu, 'https://') }),
    ...(canBeHit && { target: topBoxOf(title) }),
  }
}

function wordsOf(element: HTMLElement): string {
  return canonicalText(shownText(element))
}
