import { isText } from '#bridge/shapes.ts'
import { parseBox } from '../../../assist/assist-answers.ts'
import { accepted, each, flag, pick } from '../../../diagnostics/events/value-readers.ts'
import type { RuntimeStateResult } from '../../observer/observer-contract.ts'
import type { ResultState } from '../window-contract.ts'

/** What the observer saw. A page that can't be asked now has no state. */
export type PageState = Partial<RuntimeStateResult>

/** A pack may know words that this client doesn't. They equal none of its own, so they decide nothing. */
const anyWord = accepted((value) => isText(value, 1, 80))
const address = accepted((value) => typeof value === 'string')

const OBSERVED = {
  ...each(['state', 'evidence'], anyWord),
  ...each(['refreshable', 'intent', 'titleMatched', 'managementReady'], flag),
  submittedAt: accepted(Number.isFinite),
  url: address,
  target: parseBox,
}

const RECHECKED = {
  ...OBSERVED,
  ...each(
    ['recheckVersion', 'neteaseRecheckVersion'],
    accepted((version) => version === 1),
  ),
  ...each(['draftList', 'draftFound'], flag),
  managementUrl: address,
  reason: anyWord,
}

export function parsePageState(answer: unknown): PageState {
  return pick(answer, OBSERVED)
}

/** Undefined for an answer that names no state. */
export function parseResultState(answer: unknown): ResultState | undefined {
  const result = pick(answer, RECHECKED)
  return result.state ? (result as ResultState) : undefined
}
