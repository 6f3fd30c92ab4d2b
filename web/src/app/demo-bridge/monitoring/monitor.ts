/*
 * Runs the service's monitoring jobs from the browser, singly or as a queue, with a `DemoRun` for
 * each claimed job. The service holds jobs, history and schedules; this channel holds the runs,
 * the batch and the queue's phase. Progress is made by looking: `status` advances a single job,
 * `queueStatus` the batch.
 */
import { channelError, type SendRequest } from '#bridge/channel.ts'
import { MONITOR_FAILURES } from '#bridge/monitor-channel.ts'
import { monitorSelection } from '#bridge/monitor-selection.ts'
import type { MonitorJob, MonitorQueueSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { asObject } from '../../../contracts/readers.ts'
import { demoChannel, type Answers, type DemoRequest } from '../channel.ts'
import { DemoRun } from './run.ts'
import { askService } from './service.ts'

const QUEUE_MESSAGES = {
  idle: '',
  running: '正在按顺序执行提问词',
  paused: '队列已停止，进度已保留',
  done: '队列已执行完毕',
}

/** Runs the service's jobs one at a time, with made-up answers that the service keeps. */
export function demoMonitor(logins: Answers): SendRequest {
  // Runs by job id. A new claim for the same job takes the place of the old run.
  const runs = new Map<unknown, DemoRun>()
  // The queue's jobs in order, with the engines chosen for each. It is fixed when the queue
  // starts, and stays the same through a pause.
  let batch: { jobId: string; engines: EngineKey[] }[] = []
  let phase: MonitorQueueSnapshot['phase'] = 'idle'

  const list = () => askService('/monitor-tasks/list') as Promise<MonitorJob[]>
  const describeRun = ({ jobId }: DemoRequest) => runs.get(jobId)?.snapshot() ?? null
  // Jobs are taken strictly in order, so the number finished is also the index of the current one:
  // with two done, it is `batch[2]`.
  const finished = () => batch.filter(({ jobId }) => runs.get(jobId)?.phase === 'done')

  // `total` and `completed` count answers, `totalTasks` and `completedTasks` count jobs. Two jobs
  // with three engines each give totals of 6 and 2.
  const describeQueue = (): MonitorQueueSnapshot => {
    const busy = phase === 'running'
    const activeJobId = (busy && batch[finished().length]?.jobId) || ''
    return {
      phase,
      busy,
      stopping: false,
      selectionLocked: phase === 'paused',
      total: batch.flatMap(({ engines }) => engines).length,
      completed: batch.flatMap(({ jobId }) => runs.get(jobId)?.results ?? []).length,
      totalTasks: batch.length,
      completedTasks: finished().length,
      failedTasks: 0,
      skippedTasks: 0,
      activeJobId,
      activeEngine: runs.get(activeJobId)?.snapshot().engine ?? '',
      canFocus: busy,
      message: QUEUE_MESSAGES[phase],
      error: '',
      updatedAt: new Date().toISOString(),
    }
  }
  // Takes one step per look: claim the next job, advance it, or end the queue. A job with two
  // engines takes three looks, one to claim it and one for each answer.
  const advanceQueue = async () => {
    const next = batch[finished().length]
    if (!next) phase = 'done'
    else if (runs.has(next.jobId)) await runs.get(next.jobId)?.advance()
    else
      runs.set(
        next.jobId,
        await DemoRun.claim(next.jobId, { engines: next.engines, retry: false, repeat: false }),
      )
  }

  return demoChannel(MONITOR_FAILURES, {
    ...logins,
    list,
    history: ({ jobId }) => askService(`/monitor-tasks/${String(jobId)}/history`),
    async status(request) {
      // While the queue runs or is paused, only `queueStatus` may advance a run; otherwise looking
      // at one job would also move the queue along.
      if (phase !== 'running' && phase !== 'paused') await runs.get(request.jobId)?.advance()
      return describeRun(request)
    },
    async start(request) {
      const { jobId, options } = request
      const open = runs.get(jobId)
      if ([...runs.values()].some((run) => run.phase === 'running')) {
        throw channelError({ code: 'MONITOR_BUSY', message: '请先完成或停止当前提问词任务' })
      }
      // Answers still waiting to return are sent again under their old claim. Any other job gets a
      // new claim.
      if (open?.phase === 'pending-return') await open.returnResults()
      else runs.set(jobId, await DemoRun.claim(String(jobId), monitorSelection(options)))
      return describeRun(request)
    },
    async cancel(request) {
      await runs.get(request.jobId)?.cancel()
      return describeRun(request)
    },
    focus: describeRun,

    async queueStatus() {
      if (phase === 'running') await advanceQueue()
      return describeQueue()
    },
    async queueStart({ options }) {
      // A paused queue keeps its batch and runs and goes on where it stopped; the options are read
      // only for a new batch.
      if (phase !== 'paused') {
        const chosen = monitorSelection(options).engines
        // Takes queued jobs without a schedule, and for each only the chosen engines that are
        // still pending. With `qwen` and `doubao` chosen and only `doubao` pending, the job runs
        // `doubao`; with none left it is dropped.
        batch = (await list())
          .filter(({ status, schedule }) => status === 'queued' && !schedule)
          .map((job) => ({
            jobId: job.id,
            engines: chosen.filter((engine) => job.pendingEngines?.includes(engine)),
          }))
          .filter(({ engines }) => engines.length > 0)
        // A run left from before with phase `done` would count as finished, and the queue would
        // pass over its job.
        for (const { jobId } of batch) runs.delete(jobId)
      }
      // Claims nothing yet; the first `queueStatus` does that.
      phase = 'running'
      return describeQueue()
    },
    queueStop() {
      phase = 'paused'
      return describeQueue()
    },
    queueFocus: describeQueue,

    async scheduleStatus() {
      const schedules = await askService('/monitor-schedules/list', { includePrice: true })
      const checkedAt = new Date().toISOString()
      // The service's fields come last and replace the defaults before them.
      return { running: false, activeJobId: '', error: '', checkedAt, ...asObject(schedules) }
    },
    async scheduleSave({ jobId, schedule }) {
      // The console knows the job, but schedules are kept under the task's id.
      const job = (await list()).find(({ id }) => id === jobId)
      return askService(`/monitor-tasks/${job?.taskId}/schedule`, asObject(schedule))
    },
  })
}
