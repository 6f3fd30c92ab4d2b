import { given, type BridgeReply, type ChannelFailures, type SendRequest } from './channel.ts'
import { RECEIPT_RECOVERY_PLATFORMS } from './platform-abilities.ts'
import { PLATFORM_KEYS, type PlatformKey } from './platforms.ts'
import type { PublishingPlansSnapshot } from './publishing-plans.ts'
import type { PublishingQueueSnapshot } from './publishing-queue.ts'
import type { PublishingTaskSnapshot } from './publishing-snapshot.ts'

/** Reviews, approves, runs and follows publishing tasks on this computer. */
export const PUBLISHING_CHANNEL = 'vyr:publishing'

type Reply<T = unknown> = Promise<BridgeReply<T>>
type TaskRequest<T = PublishingTaskSnapshot> = (token: string, taskId: string) => Reply<T>
/** Null for a task of which this computer has no record. */
type LocalTask = PublishingTaskSnapshot | null

export interface PublishingFacet {
  readonly automaticSubmission: true
  readonly singleTaskAutomaticSubmission: true
  readonly platforms: readonly PlatformKey[]
  readonly receiptRecoveryPlatforms: readonly PlatformKey[]
  readonly resultWatchPlatforms: readonly PlatformKey[]
  planning(token: string, options: unknown): Reply<PublishingPlansSnapshot>
  queueStatus(token: string): Reply<PublishingQueueSnapshot>
  queueStart(token: string, options?: unknown): Reply<PublishingQueueSnapshot>
  queueStop(token: string): Reply<PublishingQueueSnapshot>
  queueFocus(token: string): Reply<PublishingQueueSnapshot>
  localTasks(token: string, taskIds: readonly string[]): Reply<string[]>
  statuses(token: string, taskIds: readonly string[]): Reply<LocalTask[]>
  prepare: TaskRequest
  retry: TaskRequest
  recoverReceipt: TaskRequest
  watchResult: TaskRequest<boolean>
  status: TaskRequest<LocalTask>
  close: TaskRequest<LocalTask>
  focus: TaskRequest<LocalTask>
  approve(token: string, taskId: string, options?: unknown): Reply<PublishingTaskSnapshot>
  detach(): Reply<null>
}

export function publishingFacet(send: SendRequest): PublishingFacet {
  const ask = <T>(
    action: (typeof PUBLISHING_ACTIONS)[number],
    rest: Record<string, unknown> = {},
  ) => send({ action, ...rest }) as Reply<T>
  const forTask =
    <T>(action: (typeof PUBLISHING_ACTIONS)[number]): TaskRequest<T> =>
    (token, taskId) =>
      ask(action, { token, taskId })
  return {
    automaticSubmission: true,
    singleTaskAutomaticSubmission: true,
    platforms: [...PLATFORM_KEYS],
    receiptRecoveryPlatforms: Object.freeze([...RECEIPT_RECOVERY_PLATFORMS]),
    resultWatchPlatforms: Object.freeze([...PLATFORM_KEYS]),
    planning: (token, options) => ask('planning', { token, options }),
    queueStatus: (token) => ask('queueStatus', { token }),
    queueStart: (token, options) => ask('queueStart', { token, ...given({ options }) }),
    queueStop: (token) => ask('queueStop', { token }),
    queueFocus: (token) => ask('queueFocus', { token }),
    localTasks: (token, taskIds) => ask('localTasks', { token, taskIds }),
    statuses: (token, taskIds) => ask('statuses', { token, taskIds }),
    prepare: forTask('prepare'),
    retry: forTask('retry'),
    recoverReceipt: forTask('recoverReceipt'),
    watchResult: forTask('watchResult'),
    status: forTask('status'),
    close: forTask('close'),
    focus: forTask('focus'),
    approve: (token, taskId, options) => ask('approve', { token, taskId, ...given({ options }) }),
    detach: () => ask('detach'),
  }
}

export const PUBLISHING_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能调用本机发布' },
  request: { code: 'INVALID_REQUEST', message: '本机请求格式无效' },
  general: { code: 'PUBLISH_OPERATION_FAILED', message: '本机发布中断，请核对执行记录后重试' },
}

const PUBLISHING_ACTIONS = [
  'planning',
  'queueStatus',
  'queueStart',
  'queueStop',
  'queueFocus',
  'localTasks',
  'statuses',
  'prepare',
  'retry',
  'recoverReceipt',
  'watchResult',
  'status',
  'close',
  'focus',
  'approve',
  'detach',
] as const
export const PUBLISHING_KEYS = ['action', 'token', 'taskId', 'taskIds', 'options']
