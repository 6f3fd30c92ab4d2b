import { isEngineSet, monitorSelection } from '#bridge/monitor-selection.ts'
import {
  settledMonitorPhases,
  type MonitorRunPhase,
  type MonitorRunSnapshot,
} from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { isFailureCode } from '../../diagnostics/events/failure-code.ts'
import type { Observation } from '../../engines/answers/observation.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { AnswerCheckpoint } from '../../engines/proofs/answer-checkpoint.ts'
import type { SceneRecoveryProof } from '../../engines/proofs/scene-proof.ts'
import { publicMonitorScripts } from '../../engines/scripts/monitor-scripts.ts'
import type { PackBinding } from '../../packs/page-pack.ts'

type ByEngine<Value> = Partial<Record<EngineKey, Value>>

export const EXPIRED_MESSAGE =
  '本次执行已过期，原结果和检查点已保留；普通开始或只读恢复不会重新提问'
export const INTERRUPTED_MESSAGE = '本机执行中断，记录已保留，请重试'

export interface RunLease {
  id: string
  leaseToken: string
  createdAt?: string
  leaseExpiresAt?: string
  deadlineAt?: string
  /** The service takes the process of an answer, too. */
  evidenceVersion?: 1
}

export interface ClaimedJob {
  id: string
  question: string
  engines: EngineKey[]
  brandName?: string
}

/** All that this computer knows of one run. It is changed in place and saved after every change. */
export interface RunRecord {
  jobId: string
  evidenceVersion?: 1
  automationVersion?: 1
  keyHash: string
  deviceId: string
  /** Sent with every claim, so that the service answers the same run each time. */
  requestId: string
  phase: MonitorRunPhase
  progress: number
  results: Observation[]
  message: string
  code?: string
  selectionVersion?: 1
  selectedEngines?: EngineKey[]
  retryFailed?: boolean
  repeatCompleted?: boolean
  requestedEngines?: EngineKey[]
  pendingEngines?: EngineKey[]
  cost?: number
  run?: RunLease
  job?: ClaimedJob
  engine?: EngineKey | ''
  /** The send intents. An engine that stands here is only ever read again, never asked. */
  attemptedEngines?: EngineKey[]
  checkpoints?: ByEngine<AnswerCheckpoint>
  waitingEngines?: EngineKey[]
  /** When the first of them began to wait. */
  waitingSince?: string
  /** The answer to a question that was sent may still come. */
  waitingAnswer?: true
  deferredEngines?: EngineKey[]
  /** Goes to the service before anything else happens to the run. */
  receipt?: { leaseToken: string; results: Observation[]; deferredEngines?: EngineKey[] }
  pageScripts?: ByEngine<PackBinding>
  recoveryPageScripts?: ByEngine<PackBinding>
  sceneRecovery?: SceneRecoveryProof
  sceneRecoveryAttentionShown?: true
  autoRecovery?: 1
  /** Automatic recovery may return its receipt and nothing more. */
  autoPaused?: boolean
  pendingDiagnosticRunId?: string
  reportedPendingEngines?: (EngineKey | '')[]
  updatedAt?: string
}

/** A record of which the service has granted the run. */
export type ClaimedRecord = RunRecord & { run: RunLease; job: ClaimedJob }

export function isSettled({ phase }: { phase: MonitorRunPhase }): boolean {
  return settledMonitorPhases.has(phase)
}

/** Whether a start would go on with this run. */
export function isOpen(run: { phase: MonitorRunPhase } | null | undefined): boolean {
  return Boolean(run && !isSettled(run) && run.phase !== 'expired')
}

/** Whether another computer was first with it: nothing was granted here, and so nothing asked. */
export function wasForestalled(run: RunRecord): boolean {
  return isSettled(run) && run.run === undefined
}

/** Whether automatic recovery goes on with a run, so that nothing else has to wait for it. */
export function recoversByItself(run: RunRecord): boolean {
  return isOpen(run) && run.autoRecovery === 1 && (!run.autoPaused || run.receipt !== undefined)
}

export function findAnswer(record: RunRecord, engine: EngineKey): Observation | undefined {
  return record.results.find((row) => row.engine === engine && !row.error && row.answer)
}

export function sameEngines(given: unknown, expected: readonly EngineKey[] | undefined): boolean {
  return Array.isArray(given) && JSON.stringify(given) === JSON.stringify(expected)
}

/** Kept whole, as the README says. */
export function parseRunRecord(value: unknown, jobId: string, keyHash: string): RunRecord {
  const stored = membersOf(value)
  const isOwn = stored.jobId === jobId && stored.keyHash === keyHash
  const hasIds = nativeId(stored.deviceId) && nativeId(stored.requestId)
  if (!isOwn || !hasIds || !Array.isArray(stored.results)) {
    unreadable('本机监控记录无效，原文件已保留')
  }
  const record = stored as unknown as RunRecord
  const { attemptedEngines = [], waitingEngines = [], job } = record
  if (!isEngineSet(attemptedEngines)) unreadable('本机发送意图记录无效，原文件已保留')
  if (!isEngineSet(waitingEngines) || waitingEngines.some((one) => !job?.engines.includes(one))) {
    unreadable('本机验证等待记录无效，原文件已保留')
  }
  if (record.selectionVersion === 1) {
    const { selectedEngines: engines, retryFailed: retry, repeatCompleted: repeat } = record
    monitorSelection({ engines, retry, repeat }, record.requestedEngines)
  }
  return record
}

/** Names each member itself, so that neither lease nor proofs can slip into a reply. */
export function publicRun(
  record: RunRecord,
  { busy = false, canFocus = false } = {},
): MonitorRunSnapshot {
  const { jobId, phase, progress, engine = '', message, cost = null, code } = record
  const { updatedAt = '', waitingEngines = [], deferredEngines, pageScripts } = record
  const { selectionVersion, selectedEngines, pendingEngines = [] } = record
  const scripts = Object.entries(pageScripts ?? {}).map(
    ([key, binding]) => [key, publicMonitorScripts(binding)] as const,
  )
  return {
    jobId,
    phase,
    progress,
    engine,
    message,
    cost,
    ...(isFailureCode(code) && { code }),
    results: [...record.results],
    updatedAt,
    ...(waitingEngines.length > 0 && { waitingEngines }),
    ...(deferredEngines && { deferredEngines }),
    ...(selectionVersion === 1 && { selectionVersion, selectedEngines, pendingEngines }),
    ...(pageScripts && { pageScripts: Object.fromEntries(scripts) }),
    busy,
    canFocus,
  }
}

function unreadable(message: string): never {
  engineFail('MONITOR_STORE_UNREADABLE', message)
}
