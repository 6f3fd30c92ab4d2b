import type { AnswerCitation } from './monitor-snapshots.ts'
import type { EngineKey } from './platforms.ts'

/** What the training channel tells of a run. */

export const VERIFY_MODES = ['followup', 'fresh_session', 'none'] as const

export interface TrainingOptions {
  stopWhenSatisfied?: boolean
  verifyMode?: (typeof VERIFY_MODES)[number]
}

/** The service's judgement of an answer, as it came. The host reads only `satisfied`. */
export type TrainingEvaluation = Record<string, unknown>

export interface TrainingTurn {
  /** From 1. */
  turnIndex: number
  promptSource: 'initial' | 'script' | 'ai' | 'verify_followup' | 'verify_fresh'
  question: string
  /** Why the service asks this. */
  reasoning?: string
  answer: string
  citations: AnswerCitation[]
  mentioned: boolean
  creditCost: number
  observedAt: string
  evaluation?: TrainingEvaluation
}

export interface TrainingEngineResult {
  engine: EngineKey
  status: 'running' | 'completed' | 'failed' | 'cancelled'
  turns: TrainingTurn[]
  initialMentioned: boolean
  finalMentioned: boolean
  /** Some turn mentioned the brand. */
  guidedAchieved: boolean
  engineUrl: string
  verifyMode?: string
  finalEvaluation?: TrainingEvaluation
  goalSatisfied?: boolean
  verified?: boolean
  stopReason?:
    | 'conditions_satisfied'
    | 'max_turns_reached'
    | 'script_completed'
    | 'verified_admitted'
    | 'fresh_check_failed'
    | 'verify_failed'
    | 'cancelled'
    | 'failed'
  error?: string
}

export interface TrainingRunState {
  runId: string
  taskId: string
  phase: 'running' | 'stopping' | 'completed' | 'partial' | 'failed' | 'cancelled'
  busy: boolean
  canFocus: boolean
  activeEngine: EngineKey | ''
  currentTurn: number
  maxTurns: number
  progress: number
  message: string
  creditCost: number
  /** One for each engine that has begun. */
  engineResults: TrainingEngineResult[]
  updatedAt: string
  error: string
}
