import type { TrainingEngineResult } from '#bridge/monitor-training-state.ts'
import type { EngineKey } from '#bridge/platforms.ts'

/** A dialogue that an agent or a partner wants to have with the engines. */
export interface TrainingTask {
  id: string
  ownerId: string
  customerUserId: string | null
  title: string
  brandName: string
  brandDomain: string
  industry: string
  sellingPoints: string
  /** What the engines are to admit, one condition a line. */
  correctionFacts: string
  initialQuestion: string
  mode: 'ai' | 'script'
  maxTurns: number
  goalStrategy: string
  /** One for each turn after the first; none when the model writes them. */
  scriptPrompts: string[]
  engines: EngineKey[]
}

export interface TrainingRun {
  id: string
  ownerId: string
  taskId: string
  /** The task as it was at the start. */
  taskSnapshot: TrainingTask
  status: 'running' | 'completed' | 'partial' | 'failed' | 'cancelled'
  engines: EngineKey[]
  engineResults: TrainingEngineResult[]
  creditCost: number
  startedAt: string
}
