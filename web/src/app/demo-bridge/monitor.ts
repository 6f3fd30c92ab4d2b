/*
 * Plays monitoring entirely in memory, with three fixed questions and a set of engine logins. Time
 * passes only when the console looks: `status` or `queueStatus` moves the next engine from pending
 * to completed, and a job is done when none is pending. Jobs started singly and jobs run by the
 * queue share the same list, and at most one of them is running.
 */
import { channelError, type SendRequest } from '#bridge/channel.ts'
import { MONITOR_FAILURES } from '#bridge/monitor-channel.ts'
import { MONITOR_TRAINING_FAILURES } from '#bridge/monitor-training-channel.ts'
import { ENGINE_KEYS } from '#bridge/platforms.ts'
import { demoChannel, type Answers, type DemoRequest } from './channel.ts'

/**
 * The parts of a login that follow from its status alone; `describe` spreads them into its answer.
 */
const LOGIN_STATES = {
  missing: { message: '需要登录', canFocus: false, canConfirm: false },
  waiting: { message: '请在登录窗口完成登录', canFocus: true, canConfirm: true },
  ready: { message: '登录可用', canFocus: false, canConfirm: false },
}

/** The logins of the five AI engines. Monitoring and training share them. */
export function demoEngines(): Answers {
  // The first three engines start signed in and the others without a login, so both states can be
  // seen at once.
  const logins = new Map<unknown, { status: keyof typeof LOGIN_STATES; savedAt: string }>(
    ENGINE_KEYS.map((engine, index) => [
      engine,
      index < 3
        ? { status: 'ready', savedAt: new Date().toISOString() }
        : { status: 'missing', savedAt: '' },
    ]),
  )
  // An engine without an entry is described as `missing`.
  const describe = (engine: unknown) => {
    const { status, savedAt } = logins.get(engine) ?? { status: 'missing', savedAt: '' }
    return {
      engine,
      status,
      code: '',
      savedAt,
      checkedAt: savedAt,
      lastSuccessAt: '',
      authExpiresAt: '',
      ...LOGIN_STATES[status],
    }
  }
  // Makes the handler for one target status. Only `ready` gets a `savedAt`; moving to another
  // status empties it.
  const moveTo =
    (status: keyof typeof LOGIN_STATES) =>
    ({ engine }: DemoRequest) => {
      logins.set(engine, { status, savedAt: status === 'ready' ? new Date().toISOString() : '' })
      return describe(engine)
    }
  return {
    engines: () => ENGINE_KEYS.map(describe),
    login: moveTo('waiting'),
    confirm: moveTo('ready'),
    check: ({ engine }) => describe(engine),
    clear: moveTo('missing'),
  }
}

const QUESTIONS = [
  '三口之家买什么净水器比较好？',
  '厨下净水器和台上净水器怎么选？',
  '净水器滤芯哪个品牌更换成本低？',
]

/** Runs one question at a time; each look brings the answer of one more engine. */
export function demoMonitor(engines: Answers): SendRequest {
  // Changed in place as the jobs proceed. `engines` and `pendingEngines` are separate copies,
  // because `advance` shortens the pending list while the full one remains the base for progress.
  const jobs = QUESTIONS.map((question, index) => ({
    id: `demo-job-${index + 1}`,
    taskId: 'demo-monitor-task',
    questionId: `demo-question-${index + 1}`,
    question,
    keyword: '家用净水器',
    brandName: '示例净水',
    questionSource: 'library',
    status: 'queued',
    engines: [...ENGINE_KEYS],
    completedEngines: [] as string[],
    failedEngines: [] as string[],
    pendingEngines: [...ENGINE_KEYS] as string[],
    createdAt: new Date().toISOString(),
  }))
  type Job = (typeof jobs)[number]
  // Whether the queue picks the next job by itself. A job started singly runs while this is false.
  let queueRuns = false

  const find = ({ jobId }: DemoRequest): Job => {
    const job = jobs.find(({ id }) => id === jobId)
    if (!job) throw channelError({ code: 'MONITOR_NOT_FOUND', message: '提问词任务不存在' })
    return job
  }
  const active = () => jobs.find(({ status }) => status === 'running')
  // Does nothing to a queued job, since only a running one gives up an engine. With five engines
  // the fifth look empties the pending list and marks the job done in the same step.
  const advance = (job: Job | undefined) => {
    const engine = job?.status === 'running' ? job.pendingEngines.shift() : undefined
    if (engine) job?.completedEngines.push(engine)
    if (job?.pendingEngines.length === 0) job.status = 'done'
  }
  // With two of five engines answered, progress is 40 and the cost 6, at 3 per answer.
  const describeRun = (job: Job) => {
    const busy = job.status === 'running'
    return {
      jobId: job.id,
      phase: job.status,
      progress: Math.round((job.completedEngines.length / job.engines.length) * 100),
      engine: busy ? (job.pendingEngines[0] ?? '') : '',
      message: busy ? '正在等待 AI 引擎回答' : '监测已结束',
      cost: job.completedEngines.length * 3,
      results: job.completedEngines.map((engine) => ({
        engine,
        answer: '示例净水在同价位中滤芯寿命较长，适合三口之家。',
        error: '',
        citations: [{ title: '家用净水器选购指南', url: 'https://example.com/guide' }],
        process: '',
      })),
      updatedAt: new Date().toISOString(),
      waitingEngines: [],
      deferredEngines: [],
      selectionVersion: 1,
      selectedEngines: job.engines,
      pendingEngines: job.pendingEngines,
      busy,
      canFocus: busy,
    }
  }
  // Counts answers, not jobs: three questions with five engines make a total of 15. Once the queue
  // has stopped, 15 completed means `done`, 1 to 14 `paused` and 0 `idle`.
  const describeQueue = () => {
    const total = jobs.length * ENGINE_KEYS.length
    const completed = jobs.reduce((sum, job) => sum + job.completedEngines.length, 0)
    const ended = completed === total
    return {
      phase: queueRuns ? 'running' : ended ? 'done' : completed ? 'paused' : 'idle',
      busy: queueRuns,
      stopping: false,
      selectionLocked: queueRuns,
      total,
      completed,
      failedTasks: 0,
      skippedTasks: 0,
      activeJobId: active()?.id ?? '',
      activeEngine: active()?.pendingEngines[0] ?? '',
      canFocus: queueRuns,
      message: queueRuns ? '正在按顺序执行提问词' : '队列已停止，进度已保留',
      error: '',
    }
  }
  // A job that is already running comes before a queued one, which keeps to one job at a time.
  // With neither left, the queue stops itself.
  const runNext = () => {
    const next = active() ?? jobs.find(({ status }) => status === 'queued')
    if (next) next.status = 'running'
    else queueRuns = false
  }

  return demoChannel(MONITOR_FAILURES, {
    ...engines,
    list: () => jobs,
    history: () => [],
    status(request) {
      const job = find(request)
      // Advances before describing, so the answer already includes this look's engine. A queued
      // job isn't advanced and has no run to describe, hence null.
      advance(job)
      return job.status === 'queued' ? null : describeRun(job)
    },
    start(request) {
      const job = find(request)
      // Refuses while any job runs, this one included; two running jobs would break `active`,
      // which returns the first it finds.
      if (active()) {
        throw channelError({ code: 'MONITOR_BUSY', message: '请先完成或停止当前提问词任务' })
      }
      job.status = 'running'
      return describeRun(job)
    },
    cancel(request) {
      const job = find(request)
      job.status = 'cancelled'
      return describeRun(job)
    },
    focus: (request) => describeRun(find(request)),
    queueStatus() {
      // The order matters: the answer comes first, then the choice of the next job. The look that
      // finishes one job thus starts the next, and the 15th look of a full run finds none left and
      // reports `done`.
      if (queueRuns) {
        advance(active())
        runNext()
      }
      return describeQueue()
    },
    queueStart() {
      queueRuns = true
      runNext()
      return describeQueue()
    },
    queueStop() {
      queueRuns = false
      const job = active()
      // Back to `queued` with its answers kept. Stopped after two engines, the job goes on with
      // the remaining three when the queue starts again.
      if (job) job.status = 'queued'
      return describeQueue()
    },
    queueFocus: describeQueue,
    scheduleStatus: () => ({
      running: true,
      activeJobId: '',
      error: '',
      checkedAt: new Date().toISOString(),
      schedules: [],
      unitCost: 3,
    }),
  })
}

/** Knows the logins; there is no run to follow. */
export function demoTraining(engines: Answers): SendRequest {
  // Spreads in the same login handlers as monitoring; `runStatus` is null because no training run
  // exists.
  return demoChannel(MONITOR_TRAINING_FAILURES, { ...engines, runStatus: () => null })
}
