import { outermost } from '../../../page/elements.ts'
import {
  MAX_HISTORY_CANDIDATES,
  type HistoryListing,
  type MonitorRuntime,
} from '../../page-contract.ts'
import { isShown, matchesOf } from '../chat-page.ts'
import type { Dialect } from '../dialect.ts'

export interface Conversation {
  question: string
  runtime: MonitorRuntime
  dialect: Dialect
  /** The assistant's, oldest first. */
  turns: HTMLElement[]
  latest: HTMLElement | undefined
  /** Where the dialect knows them better than the runtime's selectors. */
  userTurns?: HTMLElement[]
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
  const { turns, userTurns } = dialect.pairTurns?.(found, question) ?? { turns: found }
  return { question, runtime, dialect, turns, userTurns, latest: turns.at(-1) }
}

export function listHistory(question: string, dialect: Dialect): HistoryListing {
  const urls = dialect.history?.(question) ?? []
  return {
    kind: 'monitor-history',
    urls: urls.slice(0, MAX_HISTORY_CANDIDATES),
    overflow: urls.length > MAX_HISTORY_CANDIDATES,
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
