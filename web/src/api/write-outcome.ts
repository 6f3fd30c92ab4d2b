import { ApiError } from './request.ts'

/**
 * A write ends in one of three ways: it was done, it was refused, or nobody knows, because no answer
 * came or somebody else than the service gave it. Whoever takes the third for a refusal lets the user
 * do it again.
 */

/** These speak of the connection or the login, and say nothing of what the first request did. */
const OPEN_STATUSES = [401, 408, 425, 429]

const TURNED_AWAY = [401, 425, 429]

/** The service knows the key, or is still at work. */
const OPEN_CODES = ['IDEMPOTENCY_CONFLICT', 'GENERATION_PENDING']

/** The host asked the service in the console's place. With this the service has said no, or that it can't. */
const HOST_REFUSAL = 'CLOUD_REQUEST_FAILED'
/** And with these it got no answer that it could use. */
const OPEN_HOST_CODES = [HOST_REFUSAL, 'CLOUD_UNAVAILABLE', 'INVALID_SERVER_RESPONSE']

/** Whoever stands between got no answer either. */
const GATEWAY_STATUSES = [502, 504]

/** What the service holds has moved on since the page read it. */
const OUTDATED_STATUSES = [404, 409, 410, 412]

const openFailures = new WeakSet<object>()

/** Whether the service has said that the request did nothing and never will. */
export function isDefiniteRefusal(
  error: unknown,
  keptCodes: readonly string[] = OPEN_CODES,
): boolean {
  if (!isRuling(error)) return false
  const { status, details } = error
  if (details.terminal) return true
  return status >= 400 && status < 500 && !keptCodes.includes(details.code ?? '')
}

/** Whether the service has answered the request itself, and not for its connection or login. */
export function isRuling(error: unknown): error is ApiError {
  return error instanceof ApiError && !OPEN_STATUSES.includes(error.status)
}

/**
 * For every request that writes: whoever sees its failure can then ask `mayHaveHappened`. One that was
 * turned away at the door did nothing itself, whatever an earlier one under the same id has done.
 */
export function noteWriteFailure(error: unknown): void {
  const isTurnedAway = error instanceof ApiError && TURNED_AWAY.includes(error.status)
  if (error instanceof Error && !isTurnedAway && !isDefiniteRefusal(error)) openFailures.add(error)
}

/** Whether this is, or was caused by, the failure of a write that may have been carried out. */
export function mayHaveHappened(error: unknown): boolean {
  return error instanceof Error && (isOpen(error) || mayHaveHappened(error.cause))
}

/**
 * Whether such a write has failed without a word for the user: no answer came, or somebody else than
 * the service gave it. What the service says is the reason, also while the outcome is open.
 */
export function isUnanswered(error: unknown): boolean {
  return error instanceof Error && isOpen(error) && !hasReason(error)
}

/**
 * Whether somebody on the way has answered in the service's place, be it with a page, a word or nothing. What
 * they refuse may be a repetition, of which they don't know the first request.
 */
export function isOfProxy(error: unknown): boolean {
  if (!(error instanceof ApiError)) return false
  const { code, terminal } = error.details
  return !code && !terminal && !hasReason(error)
}

function hasReason(error: Error): boolean {
  if (!(error instanceof ApiError)) return hostCode(error) === HOST_REFUSAL
  const { status, details, message } = error
  // The client's own gateway speaks Chinese too. Only the service adds a code.
  const isOfGateway = GATEWAY_STATUSES.includes(status) && !details.code
  return !isOfGateway && /^[^<]*\p{Script=Han}/u.test(message)
}

function isOpen(error: Error): boolean {
  return openFailures.has(error) || OPEN_HOST_CODES.includes(hostCode(error))
}

function hostCode(error: Error): string {
  const code: unknown = Reflect.get(error, 'code')
  return typeof code === 'string' ? code : ''
}

/** Whether the service says that there is nothing at this address. */
export function isMissing(error: unknown): boolean {
  return error instanceof ApiError && error.status === 404 && hasReason(error)
}

/** Whether the page acted on something that has been changed or removed since it was read. */
export function isOutdated(error: unknown): boolean {
  if (error instanceof ApiError) return OUTDATED_STATUSES.includes(error.status)
  return error instanceof Error && isOutdated(error.cause)
}
