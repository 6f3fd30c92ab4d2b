import type { PlatformKey } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import type { Account } from '../accounts/accounts.ts'
import { beijingDay, fromBeijing } from '../../support/beijing-time.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { found, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import type { Recheck } from './rechecks.ts'
import { revisedList } from '../../support/revised-list.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { timeOfChange } from '../../support/time-of-change.ts'
import type { PlatformAccount } from './platform-accounts.ts'

/** One article on its way to one platform account, as all replies show it. */
export interface PublishTask {
  id: string
  /** The client account that publishes, and the web account whose article it is. */
  userId: string
  articleUserId: string
  articleId: string
  platformAccountId: string
  platformKey: PlatformKey
  accountId: string
  accountName: string
  /** As the platform gets it. `sourceTitle` is the article's own where that may differ. */
  title: string
  sourceTitle?: string
  publicationProtocol?: 1
  status: 'queued' | 'running' | 'submitting' | 'published' | 'failed' | 'cancelled' | 'uncertain'
  progress: number
  /** How often a computer has begun it. */
  attempt: number
  declareAI: boolean
  cancelRequested: boolean
  mode: 'queue' | 'scheduled'
  scheduledAt: string
  createdAt: string
  /** Changes with every change of the task, so that clients know whether they see the latest. */
  updatedAt: string
  finishedAt: string
  error: string
  publishedUrl: string
  verification: '' | 'client-reported' | 'user-confirmed'
  archivedAt?: string
  /** The computer that began it. */
  loginDeviceId?: string
  sohuDeclaration?: string
  imagePolicy?: 'require-images' | 'text-only'
  douyinMusic?: { mode: string; keyword?: string }
  douyinMediaKind?: 'image' | 'video'
  manualResult?: ManualResult
  rechecks?: Recheck[]
  recheckSummary?: Record<string, Recheck>
}

/** What a person found on the platform. */
export interface ManualResult {
  result: 'published' | 'reviewing' | 'not-published'
  confirmedAt: string
  confirmedBy: string
  /** The task has let go of its article, which may be published anew. */
  disposition?: { version: 1; releasedAt: string; deletedAt: string }
}

/** Members of the index rows. They are taken from the task as they are: clients compare the two. */
const INDEX = [
  'id',
  'articleId',
  'platformAccountId',
  'platformKey',
  'accountId',
  'status',
  'attempt',
  'updatedAt',
  'error',
  'verification',
  'finishedAt',
  'scheduledAt',
  'archivedAt',
  'manualResult',
] as const
const ARTICLE_INDEX = [...INDEX, 'createdAt', 'accountName'] as const

/** The account's tasks, the newest first. */
export function publishTasksOf(store: Store, account: Account): PublishTask[] {
  return [...store.publishTasks.values()]
    .filter(({ userId }) => userId === account.id)
    .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt) || a.id.localeCompare(b.id))
}

export function namedTask(c: ServiceContext, store: Store): PublishTask {
  const { id } = caller(c, 'client')
  return found(store.publishTasks.get(c.req.param('taskId') ?? ''), ({ userId }) => userId === id)
}

/** Whether the task has let go of its article. */
export function isReleased({ manualResult }: PublishTask): boolean {
  return manualResult?.disposition !== undefined
}

/** The tasks that keep an article from being published to an account once more. */
export function tasksBetween(
  store: Store,
  { id: articleId }: { id: string },
  { id: rowId, platformKey, accountId }: PlatformAccount,
): PublishTask[] {
  return [...store.publishTasks.values()].filter(
    (task) =>
      task.articleId === articleId &&
      task.platformKey === platformKey &&
      (task.platformAccountId === rowId || task.accountId === accountId) &&
      !isReleased(task),
  )
}

/** What a new attempt finds, however the one before has ended. */
export const UNTRIED = {
  progress: 0,
  finishedAt: '',
  error: '',
  cancelRequested: false,
  manualResult: undefined,
  archivedAt: undefined,
} as const

/** Changes a task; `change` gets the time that becomes its `updatedAt`. */
export function changeTask(
  store: Store,
  task: PublishTask,
  change: (time: string) => Partial<PublishTask>,
): PublishTask {
  const updatedAt = timeOfChange(store, task)
  return Object.assign(task, change(updatedAt), { updatedAt })
}

/** Refuses what was decided on an older state of the task. */
export function assertUnchanged(task: PublishTask, sent: Record<string, unknown>): void {
  assertState(sent.expectedAttempt === task.attempt && sent.expectedUpdatedAt === task.updatedAt)
}

export function assertState(allowed: boolean): asserts allowed {
  if (!allowed) throw new Refusal(409, '任务状态已变化，请刷新后重试', 'PUBLISH_STATE_CONFLICT')
}

/** The date and time in Beijing that were sent. They have to be still to come. */
export function futureMoment(store: Store, sent: Record<string, unknown>): string {
  const moment = fromBeijing(sent.date, sent.time)
  if (!moment) throw new Refusal(400, '排期时间无效')
  if (moment <= store.now()) {
    throw new Refusal(409, '排期时间已过，请选择未来的时间', 'PUBLISH_SCHEDULE_EXPIRED')
  }
  return moment.toISOString()
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  // One address for all lists of tasks; its query tells which.
  app.get('/desktop/publish-tasks', async (c) => {
    const tasks = publishTasksOf(store, caller(c, 'client'))
    const { recordIndex, articleSummary, queueScan } = c.req.query()
    if (!recordIndex) {
      const rows = queueScan ? await scanned(c, tasks) : selected(c, tasks)
      return c.json({ ...paged(c, rows), legacyCount: 0 })
    }
    if (!articleSummary) {
      const rows = tasks.map((task) => pick(task, INDEX))
      return c.json(await revisedList(c, { recordIndexVersion: 1 }, { tasks: rows }))
    }
    const versions = { recordIndexVersion: 1, articleSummaryVersion: 1 } as const
    const rows = tasks.map((task) => pick(task, ARTICLE_INDEX))
    return c.json(await revisedList(c, versions, { tasks: rows }))
  })

  return app
}

function selected(c: ServiceContext, tasks: PublishTask[]): PublishTask[] {
  const { taskId, articleId, platformKey, scope, startDate = '', endDate = '' } = c.req.query()
  const recordIds = c.req.queries('recordId')
  if (recordIds) {
    if (recordIds.length > 50) throw new Refusal(400, '每次最多读取 50 条发布记录')
    return tasks.filter(({ id }) => recordIds.includes(id))
  }
  if (taskId) return tasks.filter(({ id }) => id === taskId)
  if (articleId) return tasks.filter((task) => task.articleId === articleId)
  if (platformKey) return tasks.filter((task) => task.platformKey === platformKey)
  if (!scope) return tasks
  const scheduled = tasks.filter(({ mode }) => mode === 'scheduled')
  if (scope === 'scheduled') return scheduled
  return scheduled.filter(({ scheduledAt }) => {
    const day = beijingDay(scheduledAt)
    return startDate <= day && day <= endDate
  })
}

/** What a computer's queue needs: all that is still open, and the tasks that it has records of. */
async function scanned(c: ServiceContext, tasks: PublishTask[]): Promise<PublishTask[]> {
  const known = c.req.queries('journalHash') ?? []
  if (known.length > 64) throw new Refusal(400, '本机记录过多', 'INVALID_PUBLISH_REQUEST')
  const open = ['queued', 'running', 'submitting', 'uncertain']
  const wanted = await Promise.all(
    tasks.map(
      async ({ id, status }) => open.includes(status) || known.includes(await sha256Hex(id)),
    ),
  )
  return tasks.filter((_task, index) => wanted[index])
}

/** Pages go by id, so that a task that is created meanwhile moves no other to another page. */
function paged(c: ServiceContext, tasks: PublishTask[]) {
  const { pageSize, afterTaskId = '' } = c.req.query()
  if (!pageSize) return { tasks }
  const rest = tasks.filter(({ id }) => id > afterTaskId).toSorted((a, b) => (a.id < b.id ? -1 : 1))
  const page = rest.slice(0, Math.min(100, Math.max(1, Number(pageSize) || 100)))
  return { tasks: page, nextCursor: page.length < rest.length ? page.at(-1)?.id : undefined }
}

function pick<T, K extends keyof T>(value: T, keys: readonly K[]): Pick<T, K> {
  return Object.fromEntries(keys.map((key) => [key, value[key]])) as Pick<T, K>
}
