import type { EngineKey } from '#bridge/platforms.ts'
import { readBody, Refusal, type ServiceContext } from '../../http.ts'
import { caller, callerSession } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { monitorOwner } from '../desktop/desktop-sources.ts'
import { monitorJobsOf, type MonitorJob, type MonitorResult } from './monitor-records.ts'

/** A computer's leave to ask the engines of one job. */
export interface MonitorRun {
  id: string
  jobId: string
  actorId: string
  /** As the client names its attempt; not the registered computer. */
  deviceId: string
  requestId: string
  leaseToken: string
  engines: EngineKey[]
  isSelection: boolean
  repeat: boolean
  evidenceVersion?: 1
  status: 'running' | 'returned' | 'cancelled' | 'expired'
  progress: number
  createdAt: string
  /** Whoever holds the run can take a lapsed lease up again, until the deadline. */
  leaseExpiresAt: string
  deadlineAt: string
  /** What was returned and what was answered, for a client that sends it again. */
  settlement?: { receipt: string; reply: Record<string, unknown> }
}

/** What a client sent, and whose jobs it may work on. */
export async function readMonitorCall(c: ServiceContext, store: Store) {
  const body = await readBody(c)
  return { body, ownerId: monitorOwner(c, store, body.monitorApiKey) }
}

/** Only a registered computer, signed in by the account itself, may execute. */
export function assertExecutor(c: ServiceContext): void {
  const { deviceId, operatorId } = callerSession(c)
  if (operatorId) throw otherDevice('代登录会话不能执行客户电脑上的任务，可以查看、取消或重新排队')
  if (!deviceId) throw otherDevice('这台电脑尚未登记为执行设备，请更新客户端并重新登录后再执行')
}

export function assertHolder(c: ServiceContext, run: MonitorRun): void {
  if (run.actorId !== caller(c).id || run.deviceId !== c.req.header('x-vyr-desktop-device-id')) {
    throw otherDevice('任务由另一台电脑执行')
  }
}

export function namedJob(store: Store, ownerId: string, id: string): MonitorJob {
  const job = store.monitorJobs.get(id)
  if (job?.userId !== ownerId) throw new Refusal(409, '提问词任务不存在', 'MONITOR_NOT_FOUND')
  return job
}

export function resultsOf(store: Store, job: MonitorJob): MonitorResult[] {
  return [...store.monitorResults.values()].filter(({ jobId }) => jobId === job.id)
}

/** An engine that has answered once stays completed, whatever a repeat brings. */
export function engineStanding({ engines }: MonitorJob, results: MonitorResult[]) {
  const answered = results.filter(({ error }) => !error).map(({ engine }) => engine)
  const tried = results.map(({ engine }) => engine)
  return {
    completedEngines: engines.filter((engine) => answered.includes(engine)),
    failedEngines: engines.filter((engine) => tried.includes(engine) && !answered.includes(engine)),
    pendingEngines: engines.filter((engine) => !tried.includes(engine)),
  }
}

/** The jobs as desktop clients list them. */
export function desktopJobs(store: Store, jobs: MonitorJob[]) {
  const results = new Map(jobs.map(({ id }) => [id, [] as MonitorResult[]]))
  for (const result of store.monitorResults.values()) results.get(result.jobId)?.push(result)
  return jobs.map((job) => {
    const task = store.monitorTasks.get(job.taskId)
    return {
      ...job,
      ...engineStanding(job, results.get(job.id) ?? []),
      brandName: task?.brandName,
      questionSource: task?.isEvaluation ? 'brand-evaluation' : 'library',
      runId: store.monitorRuns.has(job.runId) ? job.runId : undefined,
    }
  })
}

/** An evaluation runs with its first job and ends with its last. */
export function moveJob(store: Store, job: MonitorJob, changes: Partial<MonitorJob>): void {
  const updatedAt = store.now().toISOString()
  Object.assign(job, changes, { updatedAt })
  const evaluation = [...store.brandEvaluations.values()].find((one) => one.taskId === job.taskId)
  if (!evaluation) return
  const states = monitorJobsOf(store, job.taskId).map(({ status }) => status)
  const outcome = states.includes('done') ? 'done' : 'failed'
  const isOpen = states.includes('queued') || states.includes('running')
  Object.assign(evaluation, { status: isOpen ? 'running' : outcome, updatedAt })
}

/** Its questions may have been sent, so the job of a run that nobody finished is not queued again. */
export function expireMonitorRuns(store: Store): void {
  for (const run of store.monitorRuns.values()) {
    if (run.status !== 'running' || Date.parse(run.deadlineAt) > store.now().getTime()) continue
    run.status = 'expired'
    const job = store.monitorJobs.get(run.jobId)
    if (job) moveJob(store, job, { status: 'failed' })
  }
}

export function renewLease(store: Store, run: MonitorRun): void {
  run.leaseExpiresAt = new Date(store.now().getTime() + 2 * 60_000).toISOString()
}

function otherDevice(message: string): Refusal {
  return new Refusal(403, message, 'MONITOR_DEVICE_MISMATCH')
}
