import {
  DATED_TIME,
  readBeijingTime,
  SHORT_TIME,
  RECENT_TIME,
} from '../../../../core/beijing-time.ts'
import { ancestorsOf, isLeaf, only } from '../../../../page/elements.ts'
import { shownText } from '../../../../page/page-text.ts'
import { allVisible, type VisibilityRule } from '../../../../page/visibility.ts'
import type { RecordState, RuntimeStateResult } from '../../observer-contract.ts'
import { EDITORS, showsEditor, VISIBLE, type ObservedPage } from '../observed-page.ts'
import type { RowRules } from '../platform-reader.ts'
import {
  COMMON_STATUS_WORDS,
  matchingRow,
  ofSubmission,
  stateNamed,
  type StatusWords,
} from './list-records.ts'

const MAX_ANCESTORS = 6
const MAX_ROW_LENGTH = 1800

const STATUS_WORDS: StatusWords = {
  ...COMMON_STATUS_WORDS,
  'not-published': ['草稿', '已删除', '已撤回'],
}

/** Reads a list of unknown markup: the smallest box around the title with one status and one time. */
export function findListRow(page: ObservedPage, rules: RowRules): RuntimeStateResult | undefined {
  const hasEditor = rules.hasHiddenEditors ? showsEditor(VISIBLE) : document.querySelector(EDITORS)
  if (hasEditor) return undefined
  const rows = page.titleNodes.map((title) => readRow(title, page.now, rules))
  const row = only(ofSubmission(rows, page.since))
  return row?.state === 'normal' ? undefined : row
}

function readRow(title: Element, now: number, rules: RowRules): RuntimeStateResult {
  const unknown = { state: 'normal' } as const
  const look = { rule: VISIBLE, words: STATUS_WORDS, hasShortDates: rules.hasShortDates }
  for (const row of ancestorsOf(title, MAX_ANCESTORS)) {
    if (shownText(row).length > MAX_ROW_LENGTH) return unknown
    const { states, times } = rowLeaves(row, look, (leaf) => leaf === title)
    if (states.length > 1 || times.length > 1) return unknown
    const [[state], [time]] = [states, times]
    if (state && time) {
      const submittedAt = readBeijingTime(time, now, 'a-day-ahead')
      if (submittedAt === undefined || state === 'not-published') return unknown
      return matchingRow(state, submittedAt)
    }
    // A dated item without a status is complete: further out stands the status of another.
    if (time && !(rules.header && row.matches(rules.header))) return unknown
  }
  return unknown
}

/** The statuses and the times that stand in a row, each in an element of its own. */
export function rowLeaves(
  row: Element,
  look: { rule: VisibilityRule; words: StatusWords; hasShortDates?: boolean },
  isTitle: (leaf: Element) => boolean,
): { states: RecordState[]; times: string[] } {
  const texts = allVisible(row, '*', look.rule)
    .filter((leaf) => isLeaf(leaf) && !isTitle(leaf))
    .map(shownText)
  const forms = [DATED_TIME, RECENT_TIME, ...(look.hasShortDates ? [SHORT_TIME] : [])]
  return {
    states: texts.flatMap((text) => stateNamed(text, look.words) ?? []),
    times: texts.filter((text) => forms.some((form) => form.test(text))),
  }
}
