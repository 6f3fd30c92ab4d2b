import { given, type BridgeReply, type ChannelFailures, type SendRequest } from './channel.ts'
import { PLATFORM_KEYS, type PlatformKey } from './platforms.ts'

/** Reviews, approves, runs and follows publishing tasks on this computer. */
export const PUBLISHING_CHANNEL = 'vyr:publishing'

type Reply = Promise<BridgeReply<unknown>>
type TaskRequest = (token: string, taskId: string) => Reply

export interface PublishingFacet {
  readonly automaticSubmission: true
  readonly singleTaskAutomaticSubmission: true
  readonly platforms: readonly PlatformKey[]
  readonly receiptRecoveryPlatforms: readonly PlatformKey[]
  readonly resultWatchPlatforms: readonly PlatformKey[]
  planning(token: string, options: unknown): Reply
  queueStatus(token: string): Reply
  queueStart(token: string, options?: unknown): Reply
  queueStop(token: string): Reply
  queueFocus(token: string): Reply
  localTasks(token: string, taskIds: readonly string[]): Reply
  statuses(token: string, taskIds: readonly string[]): Reply
  prepare: TaskRequest
  retry: TaskRequest
  recoverReceipt: TaskRequest
  watchResult: TaskRequest
  status: TaskRequest
  close: TaskRequest
  focus: TaskRequest
  approve(token: string, taskId: string, options?: unknown): Reply
  detach(): Reply
}

export function publishingFacet(send: SendRequest): PublishingFacet {
  const ask = (action: (typeof PUBLISHING_ACTIONS)[number], rest: Record<string, unknown> = {}) =>
    send({ action, ...rest }) as Reply
  const forTask =
    (action: (typeof PUBLISHING_ACTIONS)[number]): TaskRequest =>
    (token, taskId) =>
      ask(action, { token, taskId })
  return {
    automaticSubmission: true,
    singleTaskAutomaticSubmission: true,
    platforms: [...PLATFORM_KEYS],
    receiptRecoveryPlatforms: Object.freeze(['bilibili', 'xiaohongshu', 'wechat_mp'] as const),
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

export const PUBLISHING_ACTIONS = [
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
