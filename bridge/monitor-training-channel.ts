import { given, type BridgeReply, type ChannelFailures, type SendRequest } from './channel.ts'

/** Guided training of AI engines, for agents and partners. */
export const MONITOR_TRAINING_CHANNEL = 'vyr:monitor-training'

type Reply = Promise<BridgeReply<unknown>>
type EngineRequest = (token: string, engine: string) => Reply

export interface MonitorTrainingFacet {
  engines(token: string): Reply
  login: EngineRequest
  confirm: EngineRequest
  check: EngineRequest
  clear: EngineRequest
  startRun(token: string, taskId: string, engines: readonly string[], options?: unknown): Reply
  runStatus(token: string, runId?: string): Reply
  stopRun(token: string, runId?: string): Reply
  focusWindow(token: string): Reply
  detach(): Reply
}

export function monitorTrainingFacet(send: SendRequest): MonitorTrainingFacet {
  type Action = (typeof MONITOR_TRAINING_ACTIONS)[number]
  const ask = (action: Action, rest: Record<string, unknown> = {}) =>
    send({ action, ...rest }) as Reply
  const forEngine =
    (action: Action): EngineRequest =>
    (token, engine) =>
      ask(action, { token, engine })
  return {
    engines: (token) => ask('engines', { token }),
    login: forEngine('login'),
    confirm: forEngine('confirm'),
    check: forEngine('check'),
    clear: forEngine('clear'),
    startRun: (token, taskId, engines, options) =>
      ask('startRun', { token, taskId, engines, ...given({ options }) }),
    runStatus: (token, runId) => ask('runStatus', { token, ...given({ runId }) }),
    stopRun: (token, runId) => ask('stopRun', { token, ...given({ runId }) }),
    focusWindow: (token) => ask('focusWindow', { token }),
    detach: () => ask('detach'),
  }
}

export const MONITOR_TRAINING_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能调用引导训练' },
  request: { code: 'INVALID_REQUEST', message: '引导训练请求无效' },
  general: { code: 'MONITOR_TRAINING_FAILED', message: '引导训练操作未完成，请重试' },
}

export const MONITOR_TRAINING_ACTIONS = [
  'engines',
  'login',
  'confirm',
  'check',
  'clear',
  'startRun',
  'runStatus',
  'stopRun',
  'focusWindow',
  'detach',
] as const
export const MONITOR_TRAINING_KEYS = [
  'action',
  'token',
  'engine',
  'taskId',
  'engines',
  'runId',
  'options',
]
