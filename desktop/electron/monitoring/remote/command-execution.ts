import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import { codeOf } from '../failures.ts'
import { findJob, loadJobs, planRows } from '../monitor-context.ts'
import { requestPlans, savePlan } from '../queue/monitor-plans.ts'
import {
  setOutcome,
  type CommandEntry,
  type Outcome,
  type ScheduleInput,
} from './command-record.ts'
import type { CommandCall } from './control-state.ts'
import {
  COMPLETED,
  recoverResult,
  refreshEvidence,
  resume,
  startJob,
  startQueue,
} from './run-commands.ts'

/** Executes in the background, under the login and not under the command's own deadline. */
export function launch(call: CommandCall, entry: CommandEntry): void {
  const { state } = call
  state.flights.add(entry)
  void execute(call, entry)
    .catch((error: unknown) => {
      // After the end of the scope this saves nothing; the next one finds the entry interrupted.
      setOutcome(entry, failure(error))
      return state.persist()
    })
    .catch(() => {})
    .finally(() => {
      state.flights.delete(entry)
      state.changed()
    })
}

export function failure(error: unknown): Outcome {
  return { status: 'failed', code: codeOf(error, 'MONITOR_CONTROL_FAILED') }
}

async function execute(call: CommandCall, entry: CommandEntry): Promise<void> {
  const { state, context } = call
  setOutcome(entry, { status: 'running' })
  await state.persist()
  const outcome = await work(call, entry)
  if (entry.kind === 'start-monitoring' || entry.kind === 'resume-monitoring') {
    state.jobs = await loadJobs(context).catch(() => state.jobs)
  }
  setOutcome(entry, outcome)
  await state.persist()
}

async function work(call: CommandCall, entry: CommandEntry): Promise<Outcome> {
  switch (entry.kind) {
    case 'start-monitoring':
      return startJob(call, entry.monitor)
    case 'pause-monitoring':
      return COMPLETED
    case 'resume-monitoring':
      return resume(call, entry)
    case 'check-monitor-engines':
      return checkEngines(call, entry.monitor?.engines ?? ENGINE_KEYS)
    case 'collect-monitor-scenes':
      return collectScenes(call, entry, entry.monitor?.engines ?? ENGINE_KEYS)
    case 'start-monitoring-queue':
      return startQueue(call, entry.monitor)
    case 'recover-monitoring-result':
      return recoverResult(call, entry.monitor)
    case 'configure-monitoring-schedule':
      return configureSchedule(call, entry, entry.monitor)
    case 'refresh-monitoring-evidence':
      return refreshEvidence(call, entry, entry.monitor)
  }
}

async function checkEngines(
  { state, manager, engines, queue, context }: CommandCall,
  wanted: readonly EngineKey[],
): Promise<Outcome> {
  queue.assertManual(context)
  let outcome = COMPLETED
  for (const engine of wanted) {
    if (manager.engineBusy(context, engine)) engineFail('MONITOR_BUSY', '所选引擎正在执行提问')
    const { status, code } = await engines.start(context, engine, { check: true })
    state.check()
    state.changed()
    if (status !== 'ready') outcome = { status: 'failed', code: code || 'ENGINE_LOGIN_REQUIRED' }
  }
  return outcome
}

async function collectScenes(
  { state, manager, engines, context, onScene }: CommandCall,
  entry: CommandEntry,
  wanted: readonly EngineKey[],
): Promise<Outcome> {
  const sources = [
    ...engines.captureSources(context, wanted),
    ...manager.captureSources(context, wanted),
  ]
  entry.scenes = 0
  if (sources.length === 0) return { status: 'completed', code: 'MONITOR_NO_OPEN_WINDOW' }
  let outcome = COMPLETED
  for (const { window } of sources) {
    const { diagnostic = {} } = await window.diagnose('MONITOR_SCENE_REQUESTED')
    const { pageBundlePending, ...details } = diagnostic
    const pageBundle = await pageBundlePending
    state.check()
    if (!pageBundle) engineFail('MONITOR_CAPTURE_FAILED', '现场尚未完整采集')
    await onScene(context, {
      kind: 'operation',
      channel: 'monitor',
      action: 'collectScenes',
      code: 'MONITOR_SCENE_SNAPSHOT',
      details: { ...details, commandId: entry.id, observation: true, pageBundle },
    })
    if (details.sceneDocumentCount) entry.scenes += 1
    else outcome = { status: 'failed', code: 'MONITOR_CAPTURE_INCOMPLETE' }
  }
  return outcome
}

async function configureSchedule(
  { state, context }: CommandCall,
  entry: CommandEntry,
  { jobId, schedule }: ScheduleInput,
): Promise<Outcome> {
  const job = findJob(context, jobId) ?? engineFail('MONITOR_NOT_FOUND', '计划任务已变化')
  const plan = await savePlan(context, job, schedule)
  if (isRecord(plan) && nativeId(plan.id)) entry.planId = plan.id
  state.plans = planRows(await requestPlans(context)) ?? state.plans
  return COMPLETED
}
