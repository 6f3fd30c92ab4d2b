import { channelError } from './channel.ts'
import { isLoginAction, type EngineLoginRequest } from './engine-login-calls.ts'
import { isPublishId } from './identifiers.ts'
import { MONITOR_FAILURES } from './monitor-channel.ts'
import { isEngineKey, monitorSelection, type MonitorSelection } from './monitor-selection.ts'
import { hasOnlyKeys, isRecord, oneOf } from './shapes.ts'

const KEYS = ['action', 'token', 'monitorApiKey', 'engine', 'jobId', 'options', 'schedule']
const JOB_ACTIONS = ['start', 'status', 'cancel', 'focus', 'history', 'scheduleSave'] as const
const SOURCE_ACTIONS = [
  'list',
  'scheduleStatus',
  'scheduleTick',
  'queueStatus',
  'queueStart',
  'queueStop',
  'queueFocus',
] as const
const isJobAction = oneOf(JOB_ACTIONS)
const isSourceAction = oneOf(SOURCE_ACTIONS)

interface RunOptions {
  selection?: MonitorSelection
  force?: boolean
}

export interface SourceRequest extends RunOptions {
  action: (typeof SOURCE_ACTIONS)[number]
}

export interface JobRequest extends RunOptions {
  action: (typeof JOB_ACTIONS)[number]
  jobId: string
  /** Only the service checks it. */
  schedule: unknown
}

/** Token and key are tested by the host, where they open a login scope. */
export type MonitorRequest = { token: unknown; monitorApiKey: unknown } & (
  | { action: 'detach' }
  | { action: 'engines' }
  | EngineLoginRequest
  | SourceRequest
  | JobRequest
)

export function parseMonitorRequest(value: unknown): MonitorRequest {
  if (!isRecord(value) || !hasOnlyKeys(value, KEYS)) throw channelError(MONITOR_FAILURES.request)
  const { action, token, monitorApiKey, engine, jobId, schedule } = value
  if (schedule !== undefined && action !== 'scheduleSave') refuse('此操作不接受定时计划')
  const options = parseOptions(action, value.options)
  const login = { token, monitorApiKey }
  if (action === 'detach') return { ...login, action }

  const isAboutEngines = jobId === undefined && monitorApiKey === undefined
  if (action === 'engines') {
    if (isAboutEngines && engine === undefined) return { ...login, action }
  } else if (isLoginAction(action)) {
    if (isAboutEngines && isEngineKey(engine)) return { ...login, action, engine }
  } else if (isSourceAction(action)) {
    if (engine === undefined && jobId === undefined) return { ...login, ...options, action }
  } else if (isJobAction(action)) {
    if (engine === undefined && isPublishId(jobId)) {
      return { ...login, ...options, action, jobId, schedule }
    }
  } else {
    refuse('未知监控操作')
  }
  refuse('监控操作参数无效')
}

function parseOptions(action: unknown, options: unknown): RunOptions {
  if (options === undefined) return {}
  if (action === 'start' || action === 'queueStart') {
    const selection = monitorSelection(options)
    if (action === 'queueStart' && (selection.retry || selection.repeat)) {
      refuse('失败引擎请在对应任务中单独重试')
    }
    return { selection }
  }
  const force = isRecord(options) && hasOnlyKeys(options, ['force']) ? options.force : undefined
  return action === 'cancel' && typeof force === 'boolean'
    ? { force }
    : refuse('此操作不接受引擎选择')
}

function refuse(message: string): never {
  throw channelError({ code: 'INVALID_REQUEST', message })
}
