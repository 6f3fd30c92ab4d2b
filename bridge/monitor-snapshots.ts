import type { EngineKey } from './platforms.ts'

/** What the monitoring channel answers. Times are ISO texts, and empty where unknown. */

/** The scripts that an engine's page ran. */
export interface EngineScriptsSnapshot {
  platformKey: string
  contract: number
  source: 'builtin' | 'pack'
  sequence: number
  sha256?: string
}

/** One engine's login on this computer. Nothing of the login itself is in it. */
export interface EngineLoginSnapshot {
  engine: EngineKey
  status: 'missing' | 'saved' | 'opening' | 'ready' | 'waiting' | 'error'
  message: string
  /** Empty when there is none. */
  code: string
  savedAt: string
  checkedAt: string
  lastSuccessAt: string
  authExpiresAt: string
  canFocus: boolean
  canConfirm: boolean
  aiAssisted?: true
  aiVerdict?: string
  pageScripts?: EngineScriptsSnapshot
}

export interface AnswerCitation {
  title: string
  url: string
}

type CaptureState = 'captured' | 'partial' | 'not-observed'

/** What one engine answered; with an `error` there is no answer. */
export interface EngineAnswer {
  engine: EngineKey
  engineUrl: string
  observedAt: string
  answer: string
  error: string
  citations: AnswerCitation[]
  competitors: string[]
  process?: {
    thinking: { state: CaptureState; text: string }
    search: { state: CaptureState; steps: string[] }
    references: (AnswerCitation & { kind: 'answer' | 'thinking' | 'search' })[]
    pageScripts?: EngineScriptsSnapshot
  }
}

/** One asking of one question, as the service lists it. The host passes it on unchecked. */
export interface MonitorJob {
  id: string
  taskId: string
  questionId?: string
  question: string
  keyword?: string
  brandName?: string
  /** "brand-evaluation" for the questions of a brand's diagnosis. */
  questionSource?: string
  status: 'queued' | 'running' | 'done' | 'failed' | 'cancelled'
  engines: EngineKey[]
  completedEngines?: EngineKey[]
  failedEngines?: EngineKey[]
  pendingEngines?: EngineKey[]
  /** Only for a job that a plan made. */
  schedule?: { id?: string; dueAt?: string }
  /** Its latest run, on whichever computer. */
  runId?: string
  createdAt?: string
}

/** An earlier run of a job, as the service tells it. */
export interface MonitorHistoryRun {
  id: string
  createdAt: string
  results: EngineAnswer[]
}

export type MonitorRunPhase =
  | 'claiming'
  | 'running'
  | 'pending-return'
  | 'interrupted'
  | 'cancel-intent'
  | 'expired'
  | 'done'
  | 'failed'
  | 'partial'
  | 'cancelled'

/** The service has confirmed how these ended. An expired run is not among them. */
export const settledMonitorPhases: ReadonlySet<MonitorRunPhase> = new Set([
  'done',
  'failed',
  'cancelled',
  'partial',
])

/** A job's run on this computer. */
export interface MonitorRunSnapshot {
  jobId: string
  phase: MonitorRunPhase
  progress: number
  /** The one that is being asked. */
  engine: EngineKey | ''
  message: string
  /** In credits; null until the service has the result. */
  cost: number | null
  code?: string
  results: EngineAnswer[]
  updatedAt: string
  /** Their windows wait for a person. */
  waitingEngines?: EngineKey[]
  /** Left unasked by a recovery that only read. */
  deferredEngines?: EngineKey[]
  /** These three come together, for a run of chosen engines. */
  selectionVersion?: 1
  selectedEngines?: EngineKey[]
  pendingEngines?: EngineKey[]
  pageScripts?: Partial<Record<EngineKey, EngineScriptsSnapshot>>
  busy: boolean
  canFocus: boolean
}

export interface MonitorQueueSnapshot {
  phase: 'idle' | 'running' | 'paused' | 'done'
  busy: boolean
  stopping: boolean
  /** The active job has an open run, so other engines can't be chosen. */
  selectionLocked: boolean
  selectionVersion?: 1
  selectedEngines?: EngineKey[]
  /** These two count answers of engines, the next four count jobs. */
  total: number
  completed: number
  totalTasks: number
  completedTasks: number
  failedTasks: number
  skippedTasks: number
  activeJobId: string
  activeEngine: EngineKey | ''
  canFocus: boolean
  message: string
  error: string
  updatedAt: string
}

/** A daily plan, as the service keeps it. The host passes it on unchecked. */
export interface MonitorScheduleRecord {
  id: string
  taskId: string
  enabled: boolean
  /** HH:MM in `timeZone`. */
  time: string
  timeZone: string
  nextDueAt: string
  questionIds: string[]
  engines: EngineKey[]
  pricePause?: { reason: string; previousUnitCost: number; currentUnitCost: number } | null
  blockedReason?: string
}

/** Makes a plan, or switches one on or off. */
export type MonitorScheduleChange =
  | { scheduleId: string; enabled: boolean; expectedUnitCost?: number }
  | {
      enabled: true
      time: string
      timeZone: string
      questionIds: string[]
      engines: EngineKey[]
      catchUp: 'all'
      expectedUnitCost?: number
    }

export interface MonitorSchedulerSnapshot {
  /** A planned job is being executed. */
  running: boolean
  activeJobId: string
  /** Why the last pass failed; empty after one that didn't. */
  error: string
  checkedAt: string
}

export interface MonitorScheduleStatus extends MonitorSchedulerSnapshot {
  schedules: MonitorScheduleRecord[]
  /** The price of one question in credits, when the service names it. */
  unitCost?: number
}
