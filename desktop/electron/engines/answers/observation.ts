import type { EngineKey } from '#bridge/platforms.ts'
import type { AnswerProcess, Citation } from '../page-contract.ts'

export const MAX_ANSWER_CHARS = 50_000

/** The answer of one engine to one question, as the service gets it. */
export interface Observation {
  engine: EngineKey
  source: 'desktop-engine'
  /** The conversation; with an `error`, only the engine's start page. */
  engineUrl: string
  observedAt: string
  answer: string
  /** Empty when there is an answer. */
  error: string
  citations: Citation[]
  competitors: string[]
  process?: AnswerProcess
}
