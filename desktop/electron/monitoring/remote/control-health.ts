import type { MonitorJob, MonitorScheduleRecord } from '#bridge/monitor-snapshots.ts'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import type { MonitorStore } from '../monitor-store.ts'
import { publicResult } from './command-record.ts'
import type { ControlServices, ControlState } from './control-state.ts'

type SavedLogins = Record<EngineKey, 'saved' | 'missing' | 'unknown'>

/** Decrypts them all, which an idle client can afford once a heartbeat and not with every call. */
export async function readSavedLogins(store: MonitorStore, ownerId: string): Promise<SavedLogins> {
  const looks = ENGINE_KEYS.map(async (engine) => {
    const found = await store.read(ownerId, 'engine', engine).catch(() => undefined)
    return [engine, found === undefined ? 'unknown' : found ? 'saved' : 'missing'] as const
  })
  return Object.fromEntries(await Promise.all(looks)) as SavedLogins
}

/** What the heartbeat tells of monitoring: ids, states and counts, never a question or an answer. */
export function controlHealth(
  { manager, engines }: ControlServices,
  state: ControlState,
  savedLogins: SavedLogins,
) {
  const { record, upload, context } = state
  const logins = ENGINE_KEYS.map((engine) => {
    const cached = engines.cached(context, engine)
    return {
      engine,
      status: cached?.status ?? savedLogins[engine],
      code: cached?.code || undefined,
      checkedAt: cached?.checkedAt || undefined,
      aiAssisted: cached?.aiAssisted,
      aiVerdict: cached?.aiVerdict,
    }
  })
  return {
    version: 1,
    paused: record.paused,
    ...activity(manager, state),
    resultSync: {
      pending: record.pendingResults.length,
      status: upload.status,
      lastSyncedAt: upload.lastSyncedAt,
    },
    commands: record.commands.slice(-5).toReversed().map(publicResult),
    plans: state.plans.slice(0, 50).map(planHealth),
    engines: logins,
    jobs: state.jobs.slice(0, 40).map(jobHealth),
  }
}

function activity(manager: ControlServices['manager'], { context }: ControlState) {
  const run = manager.active.get(context.ownerId)
  if (run?.context.scopeId === context.scopeId) {
    const { jobId, engine, phase, progress } = run.record
    return { activeJobId: jobId, activeEngine: engine || undefined, phase, progress }
  }
  const refresh = manager.evidence.active.get(context.ownerId)
  if (refresh?.context.scopeId !== context.scopeId) return undefined
  const { jobId, engine } = refresh
  return { activeJobId: jobId, activeEngine: engine || undefined, phase: 'running', progress: 0 }
}

function planHealth(plan: MonitorScheduleRecord) {
  const { id, taskId, enabled, time, timeZone, nextDueAt, engines } = plan
  const questionCount = listOrNothing(plan.questionIds)?.length ?? 0
  return { id, taskId, enabled, time, timeZone, nextDueAt, questionCount, engines }
}

function jobHealth(job: MonitorJob) {
  const { id, status, engines, taskId, questionId } = job
  return {
    id,
    status,
    engines,
    taskId: taskId || undefined,
    questionId: questionId || undefined,
    pendingEngines: listOrNothing(job.pendingEngines),
    completedEngines: listOrNothing(job.completedEngines),
    failedEngines: listOrNothing(job.failedEngines),
  }
}

function listOrNothing(value: unknown): unknown[] | undefined {
  return Array.isArray(value) ? value : undefined
}
