import { isUuid } from '#bridge/identifiers.ts'
import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { either, ensure, isTime, matches, pick, whole, type Shape, type Test } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

const ACCESS_CHECK_SIGNALS = [
  'browser-verification',
  'platform-access-unavailable',
  'unconfirmed-http-response',
  'unsupported',
  'check-incomplete',
] as const

const IDENTIFIERS = { id: isUuid, requestId: isUuid }

const isTaskId: Test<string> = (value): value is string =>
  isText(value, 1, 256) && !value.includes(' ') && !CONTROL_OR_DELETE.test(value)

const TIMES = {
  startedAt: isTime,
  expiresAt: isTime,
  /** Empty while the check is running. */
  finishedAt: either(oneOf(['']), isTime),
}

const FINDINGS = {
  state: oneOf(['pending', 'completed', 'interrupted']),
  signal: oneOf(ACCESS_CHECK_SIGNALS),
  httpStatus: either(oneOf([null]), whole(100, 599)),
  platformErrorCode: matches(/^\d{0,12}$/u),
  environment: oneOf(['server-anonymous-http']),
  /** A request without a browser can't prove that readers see the post. */
  publicAccessVerified: oneOf([false]),
}

/** How the public address of a post answered when the service asked for it anonymously. */
export interface AccessCheck
  extends Shape<typeof IDENTIFIERS>, Shape<typeof TIMES>, Shape<typeof FINDINGS> {
  taskId: string
}

/** A post that was never checked has none. */
export function parseAccessCheck(value: unknown): AccessCheck | null {
  if (value === null) return null
  ensure(isRecord(value), '链接检查响应无效')
  const check = {
    ...pick(value, IDENTIFIERS, '链接检查标识无效'),
    ...pick(value, { taskId: isTaskId }, '链接检查任务标识无效'),
    ...pick(value, TIMES, '链接检查时间无效'),
    ...pick(value, FINDINGS, '链接检查状态无效'),
  }
  ensure((check.finishedAt === '') === (check.state === 'pending'), '链接检查状态无效')
  return check
}
