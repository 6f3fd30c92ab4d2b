import { isPublishId } from '#bridge/identifiers.ts'
import { isEngineSet } from '#bridge/monitor-selection.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import { Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import type { MonitorJob } from './monitor-records.ts'
import {
  assertExecutor,
  assertHolder,
  desktopJobs,
  engineStanding,
  moveJob,
  namedJob,
  readMonitorCall,
  renewLease,
  resultsOf,
  type MonitorRun,
} from './monitor-runs.ts'

const RUN_LIFE_MS = 24 * 60 * 60 * 1000

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.post('/desktop/monitor-tasks/list', async (c) => {
    const { ownerId } = await readMonitorCall(c, store)
    const jobs = [...store.monitorJobs.values()].filter(({ userId }) => userId === ownerId)
    // What waits stands first, in the order in which it will be run; then the past, newest first.
    const open = jobs.filter(({ status }) => status === 'queued' || status === 'running')
    const ended = jobs.filter((job) => !open.includes(job)).toReversed()
    return c.json(desktopJobs(store, [...open, ...ended]))
  })

  app.post('/desktop/monitor-tasks/:id/history', async (c) => {
    const { ownerId } = await readMonitorCall(c, store)
    const results = resultsOf(store, namedJob(store, ownerId, c.req.param('id')))
    const runs = [...new Set(results.map(({ runId }) => runId))].map((id) => {
      const own = results.filter(({ runId }) => runId === id)
      return { id, createdAt: own[0]?.createdAt, results: own }
    })
    return c.json(runs.toReversed())
  })

  for (const kind of ['runs', 'selected-runs'] as const) {
    app.post(`/desktop/monitor-tasks/:id/${kind}`, async (c) => {
      const { ownerId, body } = await readMonitorCall(c, store)
      assertExecutor(c)
      const job = namedJob(store, ownerId, c.req.param('id'))
      const { requestId } = body
      const deviceId = c.req.header('x-vyr-desktop-device-id')
      if (!isPublishId(requestId) || !isPublishId(deviceId)) throw new Refusal(400, '领取请求无效')
      const selection = kind === 'selected-runs' ? readSelection(body, job) : undefined

      let run = [...store.monitorRuns.values()].find((one) => one.requestId === requestId)
      if (run) {
        assertHolder(c, run)
        assertSameClaim(run, job, selection)
      } else {
        const holder = { actorId: caller(c).id, deviceId, requestId }
        run = { ...newRun(store, job, selection), ...holder }
        if (body.evidenceVersion === 1) run.evidenceVersion = 1
        store.monitorRuns.set(run.id, run)
        moveJob(store, job, { status: 'running', runId: run.id })
      }
      renewLease(store, run)
      return c.json(grant(store, run, job))
    })
  }

  return app
}

interface Selection {
  engines: EngineKey[]
  retry: boolean
  repeat: boolean
}

function readSelection(body: Record<string, unknown>, job: MonitorJob): Selection {
  const { engines, retry, repeat } = body
  if (!isEngineSet(engines) || !engines.length || engines.some((e) => !job.engines.includes(e))) {
    throw new Refusal(400, '请选择当前任务中有效的 AI 引擎')
  }
  return { engines, retry: retry === true, repeat: repeat === true }
}

/** A claim that is sent again gets the same run, for as long as that lasts. */
function assertSameClaim(run: MonitorRun, job: MonitorJob, selection: Selection | undefined): void {
  const isSame = selection ? String(selection.engines) === String(run.engines) : !run.isSelection
  if (run.jobId !== job.id || !isSame) {
    throw new Refusal(409, '同一请求标识已用于其他领取', 'MONITOR_REQUEST_CONFLICT')
  }
  if (run.status !== 'running') throw new Refusal(409, '本次领取已结束', 'MONITOR_CLAIM_ENDED')
}

function newRun(store: Store, job: MonitorJob, selection: Selection | undefined) {
  const standing = engineStanding(job, resultsOf(store, job))
  const { engines = standing.pendingEngines, retry = false, repeat = false } = selection ?? {}
  const mayReopen = (job.status === 'done' || job.status === 'failed') && (retry || repeat)
  if (job.status !== 'queued' && !mayReopen) {
    throw new Refusal(409, '任务已被领取或已结束', 'MONITOR_JOB_BUSY')
  }
  if (!repeat && engines.some((engine) => standing.completedEngines.includes(engine))) {
    throw new Refusal(409, '已成功的引擎无需重复执行', 'MONITOR_ENGINE_ALREADY_DONE')
  }
  if (!retry && engines.some((engine) => standing.failedEngines.includes(engine))) {
    throw new Refusal(409, '请明确重试失败引擎', 'MONITOR_RETRY_REQUIRED')
  }
  const now = store.now()
  return {
    id: crypto.randomUUID(),
    jobId: job.id,
    leaseToken: crypto.randomUUID(),
    engines,
    isSelection: selection !== undefined,
    repeat,
    status: 'running' as const,
    progress: 0,
    createdAt: now.toISOString(),
    leaseExpiresAt: now.toISOString(),
    deadlineAt: new Date(now.getTime() + RUN_LIFE_MS).toISOString(),
  }
}

function grant(store: Store, { isSelection, repeat, ...run }: MonitorRun, job: MonitorJob) {
  const { brandName } = store.monitorTasks.get(job.taskId) ?? {}
  return {
    ...run,
    schemaVersion: 2,
    job: { id: job.id, question: job.question, engines: run.engines, brandName },
    ...(isSelection && { selectionVersion: 1, repeatCompleted: repeat }),
  }
}
