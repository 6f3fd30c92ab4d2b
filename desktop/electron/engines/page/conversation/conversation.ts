import { outermost } from '../../../page/elements.ts'
import {
  MAX_HISTORY_CANDIDATES,
  type HistoryListing,
  type MonitorRuntime,
} from '../../page-contract.ts'
import { isShown, matchesOf, queryAll, renderedText } from '../chat-page.ts'
import type { Dialect } from '../dialect.ts'
import { followQuestion, precedes, type AskedQuestion } from './asked-question.ts'

export interface Conversation extends AskedQuestion {
  question: string
  runtime: MonitorRuntime
  dialect: Dialect
  /** The assistant's, oldest first; none while the question stands below them all. */
  turns: HTMLElement[]
  latest: HTMLElement | undefined
}

export const REASONING = '[data-testid="message_thinking"],[class*="thinking"],[class*="reasoning"]'
export const SUGGESTED_QUESTIONS = '.cs-question-closely-container,.cs-question-closely-wrapper'

const NO_TURN = [
  'nav,aside,header,footer,[contenteditable="true"],textarea',
  '[data-message-author-role="user"],[data-role="user"],[class*="user-message"],[class*="message-user"]',
  '[class*="thinking"],[class*="reasoning"]',
].join()

export function findConversation(
  question: string,
  runtime: MonitorRuntime,
  dialect: Dialect,
): Conversation {
  const found = findTurns(runtime.selectors.assistant)
  const { turns: replies, userTurns = queryAll(runtime.selectors.user).filter(isShown) } =
    dialect.pairTurns?.(found, question) ?? { turns: found }
  const comparable = (text: string) => dialect.comparable?.(text) ?? text
  const isQuestion = (turn: HTMLElement) =>
    comparable(renderedText(turn)) === comparable(question.trim())
  const followed = followQuestion(userTurns, replies, isQuestion)
  const { asked } = followed
  // Pages restore earlier conversations late, in which the same question may have been answered.
  const isAnswered = !asked || replies.some((turn) => !precedes(turn, asked))
  const turns = isAnswered ? replies : []
  return { question, runtime, dialect, turns, latest: turns.at(-1), ...followed }
}

/** The answers with their sources. Whatever stands in them was found elsewhere, and isn't the engine's own. */
export function findAnswers(
  { selectors }: MonitorRuntime,
  dialect: Dialect,
): (Element | undefined)[] {
  const turns = findTurns(selectors.assistant)
  return turns.flatMap((turn) => [turn, ...(dialect.panels?.(turn) ?? [])])
}

export function listHistory(question: string, dialect: Dialect): HistoryListing {
  const { urls, isFilled } = dialect.history?.(question) ?? { urls: [], isFilled: false }
  return {
    kind: 'monitor-history',
    urls: urls.slice(0, MAX_HISTORY_CANDIDATES),
    overflow: urls.length > MAX_HISTORY_CANDIDATES,
    isFilled,
  }
}

/** The first selector that finds any decides, even when a later one would find more. */
function findTurns(selectors: readonly string[]): HTMLElement[] {
  for (const selector of selectors) {
    const turns = matchesOf(selector).filter(
      (turn) => turn !== document.body && !turn.closest(NO_TURN) && isShown(turn),
    )
    if (turns.length > 0) return outermost(turns)
  }
  return []
}
