import { outermost } from '../../../page/elements.ts'
import { asReferences, distinctLinks } from '../../answers/distinct-links.ts'
import {
  captureState,
  PROCESS_LIMITS,
  type AnswerProcess,
  type Citation,
} from '../../page-contract.ts'
import { allShown, renderedText } from '../chat-page.ts'
import { REASONING, type Conversation } from './conversation.ts'
import { linksIn } from './links.ts'

const SEARCH_STEPS = [
  '[data-testid="search_step"],[data-testid="search-status"],.search-process,.search-status',
  '[data-plugin-identifier*="search_query_result_block"],.thinking-steps-title-extra,.step-header',
].join()

/** What the latest turn shows of its reasoning and search. */
export function readProcess(conversation: Conversation, citations: Citation[]): AnswerProcess {
  const { dialect, latest } = conversation
  const scope = latest?.closest('.ds-message') ?? latest
  const blocksOf = (selector: string) => (scope ? outermost(allShown(scope, selector)) : [])
  const thoughts = blocksOf(
    [REASONING, '.ds-think-content', dialect.reasoning].filter(Boolean).join(),
  )
  const ownBlock = latest && dialect.searchBlock?.(latest)
  const searches = [...blocksOf(SEARCH_STEPS), ...(ownBlock ? [ownBlock] : [])]

  const text = thoughts
    .map(renderedText)
    .filter((thought) => thought && !dialect.reasoningPlaceholder?.test(thought))
    .join('\n\n')
  const summary = (latest && dialect.searchSummary?.(latest)) ?? ''
  const steps = [...searches.map(renderedText), summary].filter(Boolean)
  const linksOf = (blocks: Element[]) => blocks.flatMap((block) => linksIn(conversation, block))
  const references = distinctLinks([
    ...asReferences(citations, 'answer'),
    ...asReferences(linksOf(thoughts), 'thinking'),
    ...asReferences(linksOf(searches), 'search'),
  ])

  const { thinkingChars, stepChars } = PROCESS_LIMITS
  const hasCutSteps =
    steps.length > PROCESS_LIMITS.steps || steps.some((step) => step.length > stepChars)
  return {
    version: 1,
    thinking: {
      state: captureState(text, text.length > thinkingChars),
      text: text.slice(0, thinkingChars),
    },
    search: {
      state: captureState(steps, hasCutSteps),
      steps: steps.slice(0, PROCESS_LIMITS.steps).map((step) => step.slice(0, stepChars)),
    },
    references: references.slice(0, PROCESS_LIMITS.references),
  }
}
