import { given, type BridgeReply, type ChannelFailures, type SendRequest } from './channel.ts'

/** Engine logins, monitoring runs, the batch queue and the daily schedule on this computer. */
export const MONITOR_CHANNEL = 'vyr:monitor'

type Reply = Promise<BridgeReply<unknown>>
type EngineRequest = (token: string, engine: string) => Reply
type SourceRequest = (token: string, monitorApiKey: string) => Reply
type JobRequest = (token: string, monitorApiKey: string, jobId: string) => Reply

export interface MonitorFacet {
  readonly selectionVersion: 1
  readonly repeatVersion: 1
  readonly evidenceVersion: 1
  readonly scheduleVersion: 1
  engines(token: string): Reply
  login: EngineRequest
  confirm: EngineRequest
  check: EngineRequest
  clear: EngineRequest
  list: SourceRequest
  scheduleStatus: SourceRequest
  queueStatus: SourceRequest
  queueStop: SourceRequest
  queueFocus: SourceRequest
  queueStart(token: string, monitorApiKey: string, options?: unknown): Reply
  start(token: string, monitorApiKey: string, jobId: string, options?: unknown): Reply
  status: JobRequest
  focus: JobRequest
  history: JobRequest
  cancel(token: string, monitorApiKey: string, jobId: string, options?: unknown): Reply
  scheduleSave(token: string, monitorApiKey: string, jobId: string, schedule: unknown): Reply
  detach(): Reply
}

export function monitorFacet(send: SendRequest): MonitorFacet {
  type Action = (typeof MONITOR_ACTIONS)[number]
  const ask = (action: Action, rest: Record<string, unknown> = {}) =>
    send({ action, ...rest }) as Reply
  const forEngine =
    (action: Action): EngineRequest =>
    (token, engine) =>
      ask(action, { token, engine })
  const forSource =
    (action: Action): SourceRequest =>
    (token, monitorApiKey) =>
      ask(action, { token, monitorApiKey })
  const forJob =
    (action: Action): JobRequest =>
    (token, monitorApiKey, jobId) =>
      ask(action, { token, monitorApiKey, jobId })
  return {
    selectionVersion: 1,
    repeatVersion: 1,
    evidenceVersion: 1,
    scheduleVersion: 1,
    engines: (token) => ask('engines', { token }),
    login: forEngine('login'),
    confirm: forEngine('confirm'),
    check: forEngine('check'),
    clear: forEngine('clear'),
    list: forSource('list'),
    scheduleStatus: forSource('scheduleStatus'),
    queueStatus: forSource('queueStatus'),
    queueStop: forSource('queueStop'),
    queueFocus: forSource('queueFocus'),
    queueStart: (token, monitorApiKey, options) =>
      ask('queueStart', { token, monitorApiKey, ...given({ options }) }),
    start: (token, monitorApiKey, jobId, options) =>
      ask('start', { token, monitorApiKey, jobId, ...given({ options }) }),
    status: forJob('status'),
    focus: forJob('focus'),
    history: forJob('history'),
    cancel: (token, monitorApiKey, jobId, options) =>
      ask('cancel', { token, monitorApiKey, jobId, options }),
    scheduleSave: (token, monitorApiKey, jobId, schedule) =>
      ask('scheduleSave', { token, monitorApiKey, jobId, schedule }),
    detach: () => ask('detach'),
  }
}

export const MONITOR_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能调用本机监控' },
  request: { code: 'INVALID_REQUEST', message: '本机监控请求无效' },
  general: { code: 'MONITOR_OPERATION_FAILED', message: '本机监控操作未完成，请重试' },
}

export const MONITOR_ACTIONS = [
  'engines',
  'login',
  'confirm',
  'check',
  'clear',
  'list',
  'scheduleStatus',
  'queueStatus',
  'queueStop',
  'queueFocus',
  'queueStart',
  'start',
  'status',
  'focus',
  'history',
  'cancel',
  'scheduleSave',
  'detach',
] as const
export const MONITOR_KEYS = [
  'action',
  'token',
  'monitorApiKey',
  'engine',
  'jobId',
  'options',
  'schedule',
]
