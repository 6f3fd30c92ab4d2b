import { randomUUID } from 'node:crypto'
import { monitorSelection, type MonitorSelection } from '#bridge/monitor-selection.ts'
import type { MonitorJob } from '#bridge/monitor-snapshots.ts'
import { engineId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import { validateSceneRecoveryProof } from '../../engines/proofs/scene-proof.ts'
import { assertNext, listedJob } from '../monitor-context.ts'
import type { RunServices, StartContext } from './run-entry.ts'
import {
  EXPIRED_MESSAGE,
  isOpen,
  isSettled,
  sameEngines,
  wasForestalled,
  type RunRecord,
} from './run-record.ts'

/**
 * Decides which record a start works on: the job's open one, or a new one. A settled record comes back
 * as it is when the start asks for nothing new.
 */
export async function admitRun(
  { records, human }: RunServices,
  context: StartContext,
  jobId: string,
  options: unknown,
): Promise<RunRecord> {
  if (!context.returnOnly && !context.readOnlyRecovery) assertNext(context)
  const job = listedJob(context, jobId)
  if (!Array.isArray(job.engines) || job.engines.length === 0 || !job.engines.every(engineId)) {
    engineFail('MONITOR_ENGINE_UNSUPPORTED', '任务包含未支持的引擎')
  }
  const chosen = options === undefined ? undefined : monitorSelection(options, job.engines)
  const earlier = await records.read(context, jobId)
  assertRecoverable(context, earlier)
  const selection = chosen ?? remainingSelection(earlier, job)

  if (earlier && isOpen(earlier)) {
    if (selection && !isSelectionOf(earlier, selection)) {
      engineFail('MONITOR_SELECTION_LOCKED', '当前执行的引擎已固定，请先继续或停止这次执行')
    }
    return beginAttempt(context, earlier, job)
  }
  if (earlier && isSettled(earlier)) {
    // The other computer may have left some engines to this one.
    if (!selection && !wasForestalled(earlier)) return earlier
    if (job.status === 'cancelled') engineFail('MONITOR_JOB_BUSY', '任务已经停止')
    await records.archive(context, earlier)
  } else if (earlier) {
    assertRepeatable(context, job, selection)
    await records.archive(context, earlier)
    // No window of the expired run may be taken for the new one.
    human.close(context.scopeId, jobId)
  }
  assertStartable(job, selection)
  return beginAttempt(context, newRecord(context, job, selection), job)
}

function assertRecoverable(context: StartContext, record: RunRecord | null): void {
  const { automaticRecovery, returnOnly } = context
  const isLeftAlone = !record || record.phase === 'expired' || (record.autoPaused && !returnOnly)
  if (automaticRecovery && isLeftAlone) {
    engineFail('MONITOR_RECOVERY_REQUIRED', '原执行不可自动恢复')
  }
  if (returnOnly && !record?.receipt) engineFail('MONITOR_RECOVERY_REQUIRED', '没有待补传的原结果')
}

/** A job of which only some engines have run goes on with the others. */
function remainingSelection(
  record: RunRecord | null,
  { status, engines, pendingEngines }: MonitorJob,
): MonitorSelection | undefined {
  const isPartial = record?.selectionVersion === 1 && record.phase === 'partial'
  return isPartial && status === 'queued' && pendingEngines?.length
    ? monitorSelection({ engines: pendingEngines }, engines)
    : undefined
}

function isSelectionOf(record: RunRecord, { engines, retry, repeat }: MonitorSelection): boolean {
  return (
    record.selectionVersion === 1 &&
    sameEngines(record.selectedEngines, engines) &&
    Boolean(record.retryFailed) === retry &&
    Boolean(record.repeatCompleted) === repeat
  )
}

/** The questions of an expired run may have been sent: only a person can have them asked again. */
function assertRepeatable(
  { automaticRecovery, readOnlyRecovery, returnOnly }: StartContext,
  job: MonitorJob,
  selection: MonitorSelection | undefined,
): void {
  if (automaticRecovery || readOnlyRecovery || returnOnly || !selection?.repeat) {
    engineFail('MONITOR_RECOVERY_REQUIRED', EXPIRED_MESSAGE)
  }
  if (job.status !== 'queued' && !hasEnded(job)) {
    engineFail('MONITOR_JOB_BUSY', '任务已被领取或已经停止，不能重新提问')
  }
}

function assertStartable(job: MonitorJob, selection: MonitorSelection | undefined): void {
  const { engines = [], retry = false, repeat = false } = selection ?? {}
  if (job.status !== 'queued' && !(hasEnded(job) && (retry || repeat))) {
    engineFail('MONITOR_JOB_BUSY', '任务已被领取或已结束')
  }
  if (!repeat && engines.some((engine) => job.completedEngines?.includes(engine))) {
    engineFail('MONITOR_ENGINE_ALREADY_DONE', '已成功的引擎无需重复执行')
  }
  if (!retry && engines.some((engine) => job.failedEngines?.includes(engine))) {
    engineFail('MONITOR_RETRY_REQUIRED', '请明确重试失败引擎')
  }
}

function hasEnded({ status }: MonitorJob): boolean {
  return status === 'done' || status === 'failed'
}

function newRecord(
  { keyHash }: StartContext,
  job: MonitorJob,
  selection: MonitorSelection | undefined,
): RunRecord {
  return {
    jobId: job.id,
    evidenceVersion: 1,
    ...(job.schedule && { automationVersion: 1 }),
    keyHash,
    deviceId: randomUUID(),
    requestId: randomUUID(),
    phase: 'claiming',
    progress: 0,
    results: [],
    message: '正在领取任务',
    ...(selection && {
      selectionVersion: 1,
      selectedEngines: selection.engines,
      retryFailed: selection.retry,
      repeatCompleted: selection.repeat,
      requestedEngines: [...job.engines],
    }),
  }
}

function beginAttempt(context: StartContext, record: RunRecord, job: MonitorJob): RunRecord {
  const { sceneRecovery: proof, readOnlyRecovery, automaticRecovery } = context
  if (proof) {
    const { question } = record.job ?? job
    const valid = validateSceneRecoveryProof(proof.engine, question, proof)
    record.sceneRecovery = structuredClone(valid)
  }
  record.autoRecovery = 1
  if (readOnlyRecovery) record.autoPaused = true
  else if (!automaticRecovery) record.autoPaused = false
  delete record.code
  return record
}
