import { isRecord } from '#bridge/shapes.ts'
import { ensure } from '../contracts/readers.ts'
import { ApiError } from './request.ts'

/**
 * What the user reads of a failure: its own words, or `fallback` where it has none or only those of the
 * browser, such as "Failed to fetch", or of a proxy.
 */
export function errorMessage(error: unknown, fallback?: string): string {
  const isPage = error instanceof ApiError && /^\s*</u.test(error.message)
  if (isPage) return fallback ?? '服务暂时不可用，请稍后重试'
  if (error instanceof Error && error.message && !isBrowserFailure(error)) return error.message
  return fallback ?? (isNetworkFailure(error) ? '网络连接失败，请检查网络后重试' : 'fail')
}

/** No answer came, so nobody knows whether the request arrived. */
export function isNetworkFailure(error: unknown): boolean {
  if (error instanceof DOMException) return error.name === 'TimeoutError'
  return error instanceof TypeError && /fetch|network|load failed/iu.test(error.message)
}

/** The service has refused the request with one of these codes. */
export function isRefusedWith(error: unknown, ...codes: string[]): boolean {
  return error instanceof ApiError && codes.includes(error.details.code ?? '')
}

/** The console throws some of these kinds itself, but then in the user's language. */
function isBrowserFailure(error: Error): boolean {
  const kinds = [DOMException, TypeError, SyntaxError, RangeError]
  return kinds.some((kind) => error instanceof kind) && !/\p{Script=Han}/u.test(error.message)
}

export function isNonEmptyString(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}

/** Reads a reply that has to be a list, entry by entry. */
export function parseEach<T>(
  parse: (entry: unknown) => T,
  message: string,
): (reply: unknown) => T[] {
  return (reply) => {
    ensure(Array.isArray(reply), message)
    return reply.map((entry) => parse(entry))
  }
}

/** The record of a reply that may hold it under a name or be it. */
export function unwrap(reply: unknown, name: string): unknown {
  return isRecord(reply) && name in reply ? reply[name] : reply
}
