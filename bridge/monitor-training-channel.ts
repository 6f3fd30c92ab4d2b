import { given, type BridgeReply, type ChannelFailures, type SendRequest } from './channel.ts'
import { asker, engineLoginCalls, type EngineLoginCalls } from './engine-login-calls.ts'
import type { TrainingOptions, TrainingRunState } from './monitor-training-state.ts'

/** Guided training of AI engines, for agents and partners. */
export const MONITOR_TRAINING_CHANNEL = 'vyr:monitor-training'

type Reply<Data> = Promise<BridgeReply<Data>>

export interface MonitorTrainingFacet extends EngineLoginCalls {
  startRun(
    token: string,
    taskId: string,
    engines: readonly string[],
    options?: TrainingOptions,
  ): Reply<TrainingRunState>
  /** Without an id, the running run or else the latest. */
  runStatus(token: string, runId?: string): Reply<TrainingRunState | null>
  /** Answers once the run has ended. */
  stopRun(token: string, runId?: string): Reply<TrainingRunState | null>
  /** False when no window is open. */
  focusWindow(token: string): Reply<boolean>
  detach(): Reply<null>
}

export function monitorTrainingFacet(send: SendRequest): MonitorTrainingFacet {
  const ask = asker(send)
  return {
    ...engineLoginCalls(send),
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
