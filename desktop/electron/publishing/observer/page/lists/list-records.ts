import { shownText } from '../../../../page/page-text.ts'
import {
  allVisible,
  CONCEALED,
  HANDOFF_NOTICE,
  type VisibilityRule,
} from '../../../../page/visibility.ts'
import type { RecordState, RuntimeState, RuntimeStateResult } from '../../observer-contract.ts'

/** What the readers of all management lists have in common. */

/** Lists show minutes only, and the platform's clock isn't this computer's. */
export const CLOCK_TOLERANCE_MS = 120_000

export const USER_CONTENT = 'article, [contenteditable]'

export const SHOWN: VisibilityRule = { outside: `${CONCEALED}, ${HANDOFF_NOTICE}` }

export const SHOWN_OUTSIDE_CONTENT: VisibilityRule = {
  outside: `${CONCEALED}, ${HANDOFF_NOTICE}, ${USER_CONTENT}`,
}

/** Also not faded out with an ancestor, as the tabs of a list are while another is open. */
export const FULLY_VISIBLE: VisibilityRule = {
  ...SHOWN_OUTSIDE_CONTENT,
  opacity: true,
  inherited: true,
}

/** The labels by which a list names each state. */
export type StatusWords = Readonly<Record<RecordState, readonly string[]>>

export const COMMON_STATUS_WORDS: StatusWords = {
  'pending-review': ['审核中', '待审核', '待发布', '已提交审核'],
  'review-rejected': ['审核未通过', '未通过', '发布失败'],
  'not-published': ['草稿', '已删除', '已撤回', '已下线'],
  'published-record': ['已发布', '已发表', '发布成功'],
}

/** In this order a badge that says several things is judged: published is the last thing believed. */
const RECORD_STATES = [
  'pending-review',
  'review-rejected',
  'not-published',
  'published-record',
] as const

export function stateNamed(label: string, words: StatusWords): RecordState | undefined {
  return RECORD_STATES.find((state) => words[state].includes(label))
}

/** For badges that carry more than the state, such as its reason. */
export function stateMentioned(badge: string, words: StatusWords): RecordState | undefined {
  return RECORD_STATES.find((state) => words[state].some((word) => badge.includes(word)))
}

/**
 * Repeating a title is ordinary: of the rows that bear it, those are others' that are older than the
 * submission. Where no time tells, a row may be this article's.
 */
export function ofSubmission<Row extends { submittedAt?: number }>(
  rows: readonly Row[],
  since: number | undefined,
): readonly Row[] {
  const earliest = (since ?? Number.NaN) - CLOCK_TOLERANCE_MS
  return rows.filter(({ submittedAt = Number.NaN }) => !(submittedAt < earliest))
}

/** The answer for the one item that bears the article's title. */
export function matchingRow(state: RuntimeState, submittedAt: number): RuntimeStateResult {
  return { state, evidence: 'matching-management-row', titleMatched: true, submittedAt }
}

/** Finds a card's own elements: those of a card nested in it must never speak for it. */
export function ownElements(card: Element, cards: string, rule: VisibilityRule) {
  return (selector: string): HTMLElement[] =>
    allVisible(card, selector, rule).filter((element) => element.closest(cards) === card)
}

export function withText<Found extends Element>(elements: Found[], text: string): Found[] {
  return elements.filter((element) => shownText(element) === text)
}
