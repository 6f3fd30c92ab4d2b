/** Page functions run among the site's own scripts and may come from a pack: nothing is taken on trust. */
import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { listOf, membersOf, textOrEmpty } from '../../core/foreign-data.ts'
import { isPublicLink } from '../answers/public-link.ts'
import {
  PROCESS_LIMITS,
  type AnswerProcess,
  type AnswerRead,
  type AnswerRow,
  type CaptureState,
  type Citation,
  type Expansion,
  type HistoryListing,
  type PageState,
  type Reference,
} from '../page-contract.ts'

const isKind = oneOf(['answer', 'thinking', 'search'] as const)

export function parsePageState(value: unknown): PageState {
  const page = membersOf(value)
  return {
    url: textOrEmpty(page.url),
    loginRequired: page.loginRequired === true,
    logout: page.logout === true,
    identity: page.identity === true,
    composer: page.composer === true,
    challenge: page.challenge === true,
    requestFailed: page.requestFailed === true,
  }
}

/** Throws without a list of answers: as a baseline, such a read would make old answers look new. */
export function parseAnswerRead(value: unknown): AnswerRead {
  const read = membersOf(value)
  const { answers, turnCount, latestUserMatches, process, answeredAt } = read
  if (!Array.isArray(answers)) throw new TypeError('the page answered no conversation')
  return {
    answers: answers.map(parseRow),
    turnCount: isWhole(turnCount, 0) ? turnCount : 0,
    streaming: read.streaming === true,
    userSeen: read.userSeen === true,
    inputEmpty: read.inputEmpty === true,
    finished: read.finished === true,
    url: textOrEmpty(read.url),
    ...(typeof latestUserMatches === 'boolean' && { latestUserMatches }),
    ...(read.answersAnother === true && { answersAnother: true }),
    ...(isRecord(process) && { process: parseProcess(process) }),
    ...(typeof answeredAt === 'string' && { answeredAt }),
  }
}

export function parseCitations(value: unknown): Citation[] {
  return listOf(value).flatMap((link) => findCitation(link) ?? [])
}

export function parseExpansion(value: unknown): Expansion {
  const { opened, before } = membersOf(value)
  return { opened: opened === true, before: texts(before) }
}

export function findHistoryListing(value: unknown): HistoryListing | undefined {
  const { kind, urls, overflow, isFilled } = membersOf(value)
  if (kind !== 'monitor-history' || !Array.isArray(urls)) return undefined
  return {
    kind,
    urls: urls.map(textOrEmpty),
    overflow: Boolean(overflow),
    // Older packs don't tell.
    isFilled: urls.length > 0 || isFilled === true,
  }
}

function parseRow(value: unknown): AnswerRow {
  const { answer, citations, competitorText = answer, competitorHints } = membersOf(value)
  return {
    answer: textOrEmpty(answer),
    citations: parseCitations(citations),
    competitorText: textOrEmpty(competitorText),
    competitorHints: texts(competitorHints),
  }
}

function parseProcess(process: Record<string, unknown>): AnswerProcess {
  const thinking = membersOf(process.thinking)
  const search = membersOf(process.search)
  const steps = texts(search.steps).slice(0, PROCESS_LIMITS.steps)
  const references = listOf(process.references).flatMap((link): Reference[] => {
    const citation = findCitation(link)
    const { kind } = membersOf(link)
    return citation && isKind(kind) ? [{ ...citation, kind }] : []
  })
  return {
    version: 1,
    thinking: {
      state: parseState(thinking.state),
      text: textOrEmpty(thinking.text).slice(0, PROCESS_LIMITS.thinkingChars),
    },
    search: {
      state: parseState(search.state),
      steps: steps.map((step) => step.slice(0, PROCESS_LIMITS.stepChars)),
    },
    references: references.slice(0, PROCESS_LIMITS.references),
  }
}

function parseState(state: unknown): CaptureState {
  return state === 'captured' || state === 'partial' ? state : 'not-observed'
}

function findCitation(value: unknown): Citation | undefined {
  const { title, url } = membersOf(value)
  return isPublicLink(url) ? { title: textOrEmpty(title).slice(0, 500), url } : undefined
}

function texts(value: unknown): string[] {
  return listOf(value).filter((item) => typeof item === 'string')
}
