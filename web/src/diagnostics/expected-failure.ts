import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'

const isExpectedCode = oneOf([
  'ABORT_ERR',
  'CANCELLED',
  'USER_CANCELLED',
  'SESSION_EXPIRED',
  'SESSION_CHANGED',
  'UNAUTHENTICATED',
  'FORBIDDEN',
  'CLIENT_REQUIRED',
  'INVALID_REQUEST',
  'VALIDATION_ERROR',
  'AUTH_EXPIRED',
  'ACCOUNT_CHANGED',
  'ACCOUNT_NOT_FOUND',
  'CREDENTIALS_MISSING',
])
const EXPECTED_MESSAGE = /^(?:用户取消|已取消|未登录|请先登录|登录已失效|凭证已过期|内容校验失败)/u

/** Whether a failure belongs to normal use, such as a refused or cancelled request. */
export function isExpectedFailure(error: unknown): boolean {
  if (!isRecord(error)) return false
  const { name, status, code, message } = error
  return (
    name === 'AbortError' ||
    isWhole(status, 400, 499) ||
    isExpectedCode(code) ||
    (typeof message === 'string' && EXPECTED_MESSAGE.test(message))
  )
}
