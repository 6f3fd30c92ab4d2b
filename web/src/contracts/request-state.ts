import { isRecord } from '#bridge/shapes.ts'
import { checkRequestId } from '../domain/request-id.ts'
import { ensure, pick, text } from './readers.ts'

/** A paid request as the service keeps it, so that a lost reply can be read back by its identifier. */
export type RequestState<Request, Result> = { requestId: string; request: Request } & (
  | { status: 'pending' }
  | { status: 'succeeded'; result: Result }
  | { status: 'failed'; error: string; code: string }
)

export const FOREIGN_RESULT = '生成结果不属于当前请求'

export function readRequestState<Request, Result extends { requestId: string }>(
  value: unknown,
  readRequest: (request: unknown) => Request,
  readResult: (result: unknown) => Result,
  message: string,
): RequestState<Request, Result> {
  ensure(isRecord(value), message)
  const { status } = value
  const asked = { requestId: checkRequestId(value.requestId), request: readRequest(value.request) }
  if (status === 'failed') {
    return { ...asked, status, ...pick(value, { error: text(1), code: text(1) }, message) }
  }
  if (status === 'succeeded') {
    const result = readResult(value.result)
    ensure(result.requestId === asked.requestId, FOREIGN_RESULT)
    return { ...asked, status, result }
  }
  ensure(status === 'pending', message)
  return { ...asked, status }
}
