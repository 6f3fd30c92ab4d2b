/** What the host and the page functions, built in or from a pack, tell each other. */
import type { EngineScriptsSnapshot } from '#bridge/monitor-snapshots.ts'

export const SELECTOR_KEYS = [
  'composer',
  'identity',
  'guest',
  'assistant',
  'user',
  'send',
  'stop',
  'challenge',
] as const
export type SelectorKey = (typeof SELECTOR_KEYS)[number]
export type EngineSelectors = Readonly<Record<SelectorKey, readonly string[]>>

/** The cookies and storage keys that prove a login. */
export interface AuthenticationHints {
  readonly cookieNames: readonly string[]
  readonly storageKeys: readonly string[]
}

export interface EngineTiming {
  /** The wait for a whole answer. */
  readonly timeoutMs: number
  /** An answer that stays the same for so long counts as finished. */
  readonly settleMs: number
  readonly pollMs: number
  /** The wait for a usable page. */
  readonly readyMs: number
}

/** All that a pack can change about an engine without new functions. */
export interface MonitorRuntime {
  readonly url: string
  readonly enterToSend: boolean
  readonly selectors: EngineSelectors
  readonly authentication: AuthenticationHints
  readonly timing: EngineTiming
}

export interface PageState {
  url: string
  loginRequired: boolean
  /** A control to log out is visible. */
  logout: boolean
  /** The account's name or picture is visible. */
  identity: boolean
  composer: boolean
  challenge: boolean
  /** The engine says that its own request for the latest answer failed. */
  requestFailed: boolean
}

export type Submission = { blocked: true } | { clicked: true } | { enter: boolean }

export interface Citation {
  title: string
  url: string
}

export interface Reference extends Citation {
  kind: 'answer' | 'thinking' | 'search'
}

export const PROCESS_LIMITS = {
  thinkingChars: 200_000,
  steps: 100,
  stepChars: 2000,
  references: 200,
} as const

export type CaptureState = 'captured' | 'partial' | 'not-observed'

export function captureState(seen: { length: number }, isCut: boolean): CaptureState {
  if (isCut) return 'partial'
  return seen.length > 0 ? 'captured' : 'not-observed'
}

/** What an engine showed of how it came to its answer. */
export interface AnswerProcess {
  version: 1
  thinking: { state: CaptureState; text: string }
  search: { state: CaptureState; steps: string[] }
  references: Reference[]
  /** Added by the host. */
  pageScripts?: EngineScriptsSnapshot
}

export interface AnswerRow {
  answer: string
  citations: Citation[]
  /** The answer without its code. */
  competitorText: string
  /** Headings, list items, bold runs and the name cells of tables. */
  competitorHints: string[]
}

/** One moment of a conversation. */
export interface AnswerRead {
  /** Oldest first, without turns that are empty or only repeat the question. */
  answers: AnswerRow[]
  turnCount: number
  streaming: boolean
  userSeen: boolean
  /** A pack's function may leave it out. */
  latestUserMatches?: boolean
  /** The latest turn answers something else, which was asked after the question. Optional too. */
  answersAnother?: true
  inputEmpty: boolean
  finished: boolean
  url: string
  process?: AnswerProcess
  /** The engine's own time of the latest answer, where it tells one. */
  answeredAt?: string
}

export const MAX_HISTORY_CANDIDATES = 12

/** The saved conversations whose title resembles the question. */
export interface HistoryListing {
  kind: 'monitor-history'
  urls: string[]
  overflow: boolean
  /** Whether the page lists any conversation yet, if only of other questions. */
  isFilled: boolean
}

export interface Expansion {
  opened: boolean
  /** The addresses that panels showed already, and that are not this answer's sources. */
  before: string[]
}

/** The heading of a table's column that lists brands. Page and host must agree on it. */
export const NAME_COLUMN = /^(?:(?:品牌|公司|产品|竞品)(?:名称)?|名称)$/u
