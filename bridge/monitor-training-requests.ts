import { channelError } from './channel.ts'
import { isLoginAction, type EngineLoginRequest } from './engine-login-calls.ts'
import { isPublishId } from './identifiers.ts'
import { isEngineKey } from './monitor-selection.ts'
import { MONITOR_TRAINING_FAILURES } from './monitor-training-channel.ts'
import { VERIFY_MODES, type TrainingOptions } from './monitor-training-state.ts'
import type { EngineKey } from './platforms.ts'
import { hasOnlyKeys, isRecord, oneOf } from './shapes.ts'

const KEYS = ['action', 'token', 'engine', 'taskId', 'engines', 'runId', 'options']
const INVALID_FIELDS = '引导训练参数无效'
const isRunAction = oneOf(['startRun', 'runStatus', 'stopRun', 'focusWindow'])
const isVerifyMode = oneOf(VERIFY_MODES)

export type TrainingAction =
  | { action: 'engines' }
  | EngineLoginRequest
  | { action: 'startRun'; taskId: string; engines: EngineKey[]; options: TrainingOptions }
  | { action: 'runStatus' | 'stopRun'; runId: string | undefined }
  | { action: 'focusWindow' }

/** The token is tested by the host, where it opens a login scope. */
export type TrainingRequest = { action: 'detach' } | (TrainingAction & { token: unknown })

export function parseTrainingRequest(value: unknown): TrainingRequest {
  if (!isRecord(value) || !hasOnlyKeys(value, KEYS)) {
    throw channelError(MONITOR_TRAINING_FAILURES.request)
  }
  const { action, token } = value
  return action === 'detach' ? { action } : { ...parseAction(value), token }
}

function parseAction(request: Record<string, unknown>): TrainingAction {
  const { action, engine, taskId, engines, runId, options } = request
  if (action === 'engines' || isLoginAction(action)) {
    if (anyGiven(taskId, engines, runId, options)) refuse(INVALID_FIELDS)
    if (action === 'engines' && engine === undefined) return { action }
    if (action !== 'engines' && isEngineKey(engine)) return { action, engine }
    refuse('引导训练引擎参数无效')
  }
  if (!isRunAction(action)) refuse('未知引导训练操作')
  if (anyGiven(engine) || (action !== 'startRun' && anyGiven(options))) refuse(INVALID_FIELDS)
  if (action === 'startRun') {
    const hasEngines = Array.isArray(engines) && engines.length > 0 && engines.every(isEngineKey)
    if (!isPublishId(taskId) || !hasEngines || anyGiven(runId)) refuse('启动引导训练参数无效')
    return { action, taskId, engines, options: parseOptions(options) }
  }
  if (action === 'focusWindow') {
    return anyGiven(taskId, engines, runId) ? refuse(INVALID_FIELDS) : { action }
  }
  if (anyGiven(taskId, engines) || (runId !== undefined && !isPublishId(runId))) {
    refuse('训练运行标识无效')
  }
  return { action, runId }
}

function parseOptions(options: unknown = {}): TrainingOptions {
  if (!isRecord(options) || !hasOnlyKeys(options, ['stopWhenSatisfied', 'verifyMode'])) {
    refuse('启动引导训练选项无效')
  }
  const { stopWhenSatisfied, verifyMode } = options
  if (stopWhenSatisfied !== undefined && typeof stopWhenSatisfied !== 'boolean') {
    refuse('自动停止选项无效')
  }
  if (verifyMode !== undefined && !isVerifyMode(verifyMode)) refuse('复验方式选项无效')
  return { stopWhenSatisfied, verifyMode }
}

function anyGiven(...values: unknown[]): boolean {
  return values.some((value) => value !== undefined)
}

function refuse(message: string): never {
  throw channelError({ code: 'INVALID_REQUEST', message })
}
