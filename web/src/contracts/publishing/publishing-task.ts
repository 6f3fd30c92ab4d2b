import { isPlatformKey } from '#bridge/platforms.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isSohuDeclaration, type SohuDeclaration } from '../../domain/publishing-options.ts'
import { parseWebAddress } from '../../domain/web-address.ts'
import {
  checkDouyinMusic,
  isImagePolicy,
  type DouyinMusic,
  type ImagePolicy,
} from './creation-options.ts'
import { parseManualResult, type ManualResult } from './manual-result.ts'
import {
  ensure,
  isBoolean,
  isCanonicalTime,
  isMissing,
  isTime,
  listOf,
  matches,
  pick,
  text,
  whole,
  type Shape,
  type Test,
} from '../readers.ts'
import {
  isRecheckRecord,
  isRecheckSummary,
  type RecheckRecord,
  type RecheckSummary,
} from './rechecks.ts'

export const PUBLISH_TASK_STATUSES = [
  'queued',
  'running',
  'submitting',
  'published',
  'failed',
  'cancelled',
  /** The article may have reached the platform; nobody knows yet. */
  'uncertain',
] as const
export type PublishTaskStatus = (typeof PUBLISH_TASK_STATUSES)[number]

const TEXTS = {
  id: text(),
  userId: text(),
  articleUserId: text(),
  articleId: text(),
  /** The service's identifier of the platform account; `accountId` is the platform's own. */
  platformAccountId: text(),
  accountId: text(),
  accountName: text(),
  title: text(),
  scheduledAt: text(),
  createdAt: text(),
  updatedAt: text(),
  /** Empty while the task has not ended. */
  finishedAt: text(),
  error: text(),
  publishedUrl: text(),
}

const STATE = {
  id: text(1),
  platformKey: isPlatformKey,
  status: oneOf(PUBLISH_TASK_STATUSES),
  progress: whole(0, 100),
  attempt: whole(0),
  declareAI: isBoolean,
  cancelRequested: isBoolean,
  mode: oneOf(['queue', 'scheduled']),
  /** Who says that the article is out: the desktop with a receipt, or a person. */
  verification: oneOf(['', 'client-reported', 'user-confirmed']),
}

type TaskCore = Shape<typeof TEXTS> & Shape<typeof STATE>

/** One article on its way to one platform account. */
export interface PublishTaskRecord extends TaskCore {
  archivedAt?: string
  /** The computer that the task is bound to. */
  loginDeviceId?: string
  sohuDeclaration?: SohuDeclaration
  imagePolicy?: ImagePolicy
  douyinMusic?: DouyinMusic
  douyinMediaKind?: 'image' | 'video'
  manualResult?: ManualResult
  /** Where the platform's title was set apart from the article's own. */
  sourceTitle?: string
  publicationProtocol?: 1
  rechecks?: RecheckRecord[]
  recheckSummary?: RecheckSummary
}

export interface Releasable {
  manualResult?: { disposition?: object }
}

export function isTaskReleased({ manualResult }: Releasable): boolean {
  return manualResult?.disposition !== undefined
}

export function isTaskDeleted({ manualResult }: Pick<PublishTaskRecord, 'manualResult'>): boolean {
  return Boolean(manualResult?.disposition?.deletedAt)
}

export function isTaskArchived({ archivedAt }: Pick<PublishTaskRecord, 'archivedAt'>): boolean {
  return archivedAt !== undefined
}

export function parsePublishTasks(reply: unknown): PublishTaskRecord[] {
  ensure(Array.isArray(reply), '发布任务响应无效')
  const tasks = reply.map(parsePublishTask)
  ensure(new Set(tasks.map(({ id }) => id)).size === tasks.length, '发布任务状态无效')
  return tasks
}

function parsePublishTask(value: unknown): PublishTaskRecord {
  ensure(isRecord(value), '发布任务响应无效')
  const task = {
    ...pick(value, TEXTS, '发布任务字段无效'),
    ...pick(value, STATE, '发布任务状态无效'),
  }
  checkOutcome(task)
  const isOn = (platform: string) => task.platformKey === platform
  const isDeclaration: Test<SohuDeclaration> = task.declareAI ? oneOf(['ai']) : isSohuDeclaration
  return {
    ...task,
    ...option(value, { archivedAt: isTime }, '任务归档时间无效'),
    ...(value.loginDeviceId ? pick(value, DEVICE, '发布任务设备无效') : {}),
    ...option(value, { sohuDeclaration: isDeclaration }, '搜狐任务创作声明无效', isOn('sohu')),
    ...option(value, { imagePolicy: isImagePolicy }, '发布配图策略无效'),
    ...readMusic(value.douyinMusic, task),
    ...option(value, MEDIA_KIND, '抖音作品类型无效', isOn('douyin')),
    ...readManualResult(value.manualResult, task),
    ...option(value, TITLE_SOURCE, '发布标题来源无效', isOn('xiaohongshu')),
    ...option(value, RECHECKS, '发布复查记录无效', task.status === 'published'),
  }
}

const DEVICE = { loginDeviceId: matches(/^[0-9a-f-]{36}$/iu) }
const MEDIA_KIND = { douyinMediaKind: oneOf(['image', 'video']) }
const TITLE_SOURCE = { sourceTitle: text(), publicationProtocol: oneOf([1]) }
const RECHECKS = { rechecks: listOf(isRecheckRecord), recheckSummary: isRecheckSummary }

/** Members that a task has either all or not at all, and only where they are `allowed`. */
function option<S extends Readonly<Record<string, Test<unknown>>>>(
  value: Record<string, unknown>,
  tests: S,
  message: string,
  allowed = true,
): Partial<Shape<S>> {
  if (Object.keys(tests).every((key) => isMissing(value[key]))) return {}
  ensure(allowed, message)
  return pick(value, tests, message)
}

/** No task may look published that isn't, or the other way round. */
function checkOutcome(task: TaskCore): void {
  const { progress, verification, publishedUrl } = task
  const isPublished = task.status === 'published'
  const isProved =
    verification === 'user-confirmed' || (verification === 'client-reported' && publishedUrl !== '')
  ensure(isPublished === (progress === 100 && isProved), '发布任务结果不一致')
  ensure(
    isPublished || (verification === '' && publishedUrl === '' && progress < 100),
    '未完成任务不能包含发布成功结果',
  )
  const times = [task.scheduledAt, task.createdAt, task.updatedAt]
  if (isPublished || task.finishedAt !== '') times.push(task.finishedAt)
  ensure(times.every(isCanonicalTime), '发布任务日期无效')
  ensure(publishedUrl === '' || isPublicAddress(publishedUrl), '发布结果地址无效')
}

function isPublicAddress(address: string): boolean {
  const url = parseWebAddress(address)
  return url?.protocol === 'https:' && url.username === '' && url.password === ''
}

function readMusic(value: unknown, task: TaskCore): Pick<PublishTaskRecord, 'douyinMusic'> {
  if (isMissing(value)) return {}
  ensure(task.platformKey === 'douyin', '抖音配乐配置无效')
  const douyinMusic = checkDouyinMusic(value)
  return douyinMusic.mode === 'none' ? {} : { douyinMusic }
}

function readManualResult(value: unknown, task: TaskCore): Pick<PublishTaskRecord, 'manualResult'> {
  const manualResult = isMissing(value)
    ? undefined
    : parseManualResult(value, task.status === 'cancelled')
  ensure(
    task.verification !== 'user-confirmed' || manualResult?.result === 'published',
    '缺少人工确认记录',
  )
  return manualResult ? { manualResult } : {}
}
