import { engineFail } from '../../engines/engine-failure.ts'
import { assertNext, findJob } from '../monitor-context.ts'
import { pendingAmong } from '../queue/batch-building.ts'
import { sceneRecovery } from '../recovery/scene-recovery.ts'
import { isSettled, wasForestalled } from '../runs/run-record.ts'
import type {
  CommandRecord,
  MonitorOrder,
  QueueInput,
  RecoveryInput,
  StartInput,
} from './command-record.ts'
import type { CommandCall } from './control-state.ts'

type Change = Partial<Pick<CommandRecord, 'paused' | 'continuation'>>

/** Refuses a command that can't be carried out now; else answers what admitting it changes. */
export async function checkCommand(call: CommandCall, order: MonitorOrder): Promise<Change> {
  switch (order.kind) {
    case 'start-monitoring':
      return checkStart(call, order.monitor)
    case 'pause-monitoring':
      return preparePause(call)
    case 'resume-monitoring':
      return checkResume(call)
    case 'start-monitoring-queue':
      return checkQueue(call, order.monitor)
    case 'recover-monitoring-result':
      return checkRecovery(call, order.monitor)
    case 'configure-monitoring-schedule':
      if (findJob(call.context, order.monitor.jobId)) return {}
      return engineFail('MONITOR_NOT_FOUND', '监控任务不属于当前来源')
    case 'refresh-monitoring-evidence':
      assertIdle(call)
      await call.manager.evidence.record(call.context, order.monitor)
      return {}
    case 'check-monitor-engines':
    case 'collect-monitor-scenes':
      return {}
  }
}

function assertIdle({ queue, manager, context }: CommandCall): void {
  queue.assertManual(context)
  if (manager.hasActive(context.ownerId)) engineFail('MONITOR_BUSY', '监控正在执行')
}

async function checkStart(call: CommandCall, initial: StartInput): Promise<Change> {
  const { context, manager } = call
  const { jobId, engines, retry } = initial
  assertNext(context)
  assertIdle(call)
  const job = findJob(context, jobId) ?? engineFail('MONITOR_NOT_FOUND', '当前监控来源没有此任务')
  const local = await manager.records.read(context, jobId)
  if (local && !isSettled(local)) {
    const fixed = local.selectedEngines ?? local.job?.engines ?? job.engines
    if (fixed.length !== engines.length || !engines.every((engine) => fixed.includes(engine))) {
      engineFail('MONITOR_SELECTION_LOCKED', '原执行引擎已固定，请按原选择恢复')
    }
  }
  // What a run that isn't recorded here has sent, nobody knows.
  const isElsewhere = !local || wasForestalled(local)
  const isUnknown =
    isElsewhere && job.runId && (job.status === 'running' || job.status === 'queued')
  if (local?.phase === 'expired' || isUnknown) {
    engineFail('MONITOR_RECOVERY_REQUIRED', '原执行记录缺失或过期，请先核验，未重复提问')
  }
  if (engines.some((one) => !job.engines.includes(one) || job.completedEngines?.includes(one))) {
    engineFail('MONITOR_ENGINE_ALREADY_DONE', '所选引擎不属于任务或已经成功，未重复提问')
  }
  if (engines.some((engine) => retry !== Boolean(job.failedEngines?.includes(engine)))) {
    const message = retry ? '远程重试只接受已失败的引擎' : '请明确重试失败引擎'
    engineFail('MONITOR_RETRY_REQUIRED', message)
  }
  return { continuation: { jobId, keyHash: context.keyHash, queue: false, initial } }
}

async function preparePause({ manager, queue, context }: CommandCall): Promise<Change> {
  const { keyHash } = context
  const running = manager.active.get(context.ownerId)
  if (running?.context.scopeId === context.scopeId) {
    const { jobId } = running.record
    // A recovery that only reads must not come back from the pause as a run that asks.
    const readOnly = running.context.readOnlyRecovery && { readOnly: true as const }
    return {
      paused: true,
      continuation: { jobId, keyHash, queue: queue.busy(context), ...readOnly },
    }
  }
  const { phase } = await queue.status(context)
  const hasBatch = phase === 'paused' || phase === 'running'
  return { paused: true, ...(hasBatch && { continuation: { keyHash, queue: true } }) }
}

function checkResume({ state, manager, queue, context }: CommandCall): Change {
  const { continuation } = state.record
  if (continuation && continuation.keyHash !== context.keyHash) {
    engineFail('MONITOR_SOURCE_CHANGED', '监控来源已变化，不能恢复旧来源执行')
  }
  if (manager.hasActive(context.ownerId) || queue.busy(context)) {
    engineFail('MONITOR_BUSY', '当前提问仍在结束，请稍后恢复')
  }
  return { paused: false }
}

async function checkQueue(call: CommandCall, initialQueue: QueueInput): Promise<Change> {
  const { context, queue } = call
  assertNext(context)
  assertIdle(call)
  const { phase, completedTasks, totalTasks } = await queue.status(context)
  if (phase === 'paused' && completedTasks < totalTasks) {
    engineFail('MONITOR_SELECTION_LOCKED', '请先恢复或处理原队列')
  }
  for (const id of initialQueue.jobIds) {
    const job = findJob(context, id)
    const isWaiting = job?.status === 'queued' && !job.schedule
    if (!isWaiting || pendingAmong(job, initialQueue.engines).length === 0) {
      engineFail('MONITOR_NOT_FOUND', '批次包含不属于当前来源的待执行任务')
    }
  }
  return { continuation: { keyHash: context.keyHash, queue: true, initialQueue } }
}

async function checkRecovery(
  call: CommandCall,
  { jobId, sceneId }: RecoveryInput,
): Promise<Change> {
  const { context, manager } = call
  assertIdle(call)
  const local = findJob(context, jobId) && (await manager.records.read(context, jobId))
  if (!local || local.phase === 'expired' || (isSettled(local) && !sceneId)) {
    engineFail('MONITOR_RECOVERY_REQUIRED', '没有可只读恢复的原执行')
  }
  if (sceneId) await sceneRecovery(manager.records, context, jobId, sceneId)
  return { continuation: { jobId, keyHash: context.keyHash, queue: false, readOnly: true } }
}
