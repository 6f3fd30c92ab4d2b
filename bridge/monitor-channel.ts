import { given, type BridgeReply, type ChannelFailures, type SendRequest } from './channel.ts'
import { asker, engineLoginCalls, type EngineLoginCalls } from './engine-login-calls.ts'
import type { MonitorSelection } from './monitor-selection.ts'
import type {
  MonitorHistoryRun,
  MonitorJob,
  MonitorQueueSnapshot,
  MonitorRunSnapshot,
  MonitorScheduleChange,
  MonitorScheduleRecord,
  MonitorScheduleStatus,
} from './monitor-snapshots.ts'

/** Engine logins, monitoring runs, the batch queue and the daily schedule on this computer. */
export const MONITOR_CHANNEL = 'vyr:monitor'

/** An empty `monitorApiKey` means the linked web account, or else the key saved at the service. */
type SourceCall<Data, More extends unknown[] = []> = (
  token: string,
  monitorApiKey: string,
  ...more: More
) => Promise<BridgeReply<Data>>
type JobCall<Data, More extends unknown[] = []> = SourceCall<Data, [jobId: string, ...More]>
type Engines = Pick<MonitorSelection, 'engines'>

export interface MonitorFacet extends EngineLoginCalls {
  readonly selectionVersion: 1
  readonly repeatVersion: 1
  readonly evidenceVersion: 1
  readonly scheduleVersion: 1
  list: SourceCall<MonitorJob[]>
  /** Also keeps the daily schedule running for this login. */
  scheduleStatus: SourceCall<MonitorScheduleStatus>
  queueStatus: SourceCall<MonitorQueueSnapshot>
  queueStop: SourceCall<MonitorQueueSnapshot>
  queueFocus: SourceCall<MonitorQueueSnapshot>
  queueStart: SourceCall<MonitorQueueSnapshot, [options?: Engines]>
  start: JobCall<MonitorRunSnapshot, [options?: Engines & Partial<MonitorSelection>]>
  /** Null when this computer holds no run of the job; so are `focus` and `cancel`. */
  status: JobCall<MonitorRunSnapshot | null>
  focus: JobCall<MonitorRunSnapshot | null>
  history: JobCall<MonitorHistoryRun[]>
  /** `force` gives up answers that the service doesn't have yet. */
  cancel: JobCall<MonitorRunSnapshot | null, [options?: { force: boolean }]>
  scheduleSave: JobCall<MonitorScheduleRecord, [schedule: MonitorScheduleChange]>
  detach(): Promise<BridgeReply<null>>
}

export function monitorFacet(send: SendRequest): MonitorFacet {
  const ask = asker(send)
  const forSource =
    <Data>(action: string): SourceCall<Data> =>
    (token, monitorApiKey) =>
      ask(action, { token, monitorApiKey })
  const forJob =
    <Data>(action: string): JobCall<Data> =>
    (token, monitorApiKey, jobId) =>
      ask(action, { token, monitorApiKey, jobId })
  return {
    selectionVersion: 1,
    repeatVersion: 1,
    evidenceVersion: 1,
    scheduleVersion: 1,
    ...engineLoginCalls(send),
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
