/*
 * Reads the service's answers about a generated command text: the result itself, and the state of
 * the request that asks for it. The state reader is given `checkCommandTemplate` for the request
 * and `parsePromptResult` for the result, so both meet the same rules here as elsewhere.
 */
import { isRecord } from '#bridge/shapes.ts'
import { isValidPrice } from '../../domain/prices.ts'
import { checkRequestId } from '../../domain/request-id.ts'
import { checkCommandTemplate, checkPromptText, type CommandFields } from './command-template.ts'
import { ensure, isBoolean } from '../readers.ts'
import { readRequestState, type RequestState } from '../request-state.ts'

/** The text of a writing command, written by a language model. */
export interface PromptResult {
  requestId: string
  prompt: string
  via: 'llm'
  cost: number
  /** The service answered a repeated request from its record. */
  replayed: boolean
}

export type PromptRequestState = RequestState<CommandFields, PromptResult>

/**
 * The prompt must also pass `checkPromptText`, so it comes back trimmed and a text too short to be
 * saved is refused here already.
 */
export function parsePromptResult(reply: unknown): PromptResult {
  ensure(isRecord(reply), '指令数据格式无效')
  const { via, cost, replayed } = reply
  ensure(via === 'llm' && isValidPrice(cost) && isBoolean(replayed), '指令生成结果格式无效')
  return {
    requestId: checkRequestId(reply.requestId),
    prompt: checkPromptText(reply.prompt),
    via,
    cost,
    replayed,
  }
}

/**
 * The echoed request is held to the strict rules for new commands, not to the lenient ones for
 * stored templates.
 */
export function parsePromptRequestState(reply: unknown): PromptRequestState {
  return readRequestState(reply, checkCommandTemplate, parsePromptResult, '指令任务状态无效')
}
