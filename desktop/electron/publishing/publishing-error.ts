import { oneOf } from '#bridge/shapes.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'

/** Bounded facts about a failure. The diagnostics let only known members leave the computer. */
export type FailureDetails = Record<string, unknown>

/** What an adapter or its window may write on any error on its way up to the engine. */
export interface FailureMarks {
  code?: string
  diagnostic?: FailureDetails
  /** The window is of no use to a person: close it instead of handing it over. */
  closeWindowOnHandoff?: boolean
  skipFailureBundle?: boolean
  /** A person stopped the automation and goes on in the window. */
  manualTakeover?: boolean
  /** The handed-over window is watched for a publication by hand. */
  observeReceipt?: boolean
  /** The post probably went out: look for it at once, without writing. */
  receiptFollowup?: boolean
  /** Whether the service has ruled on the request, where its status tells. */
  isRefusal?: boolean
}

export type MarkedError = Error & FailureMarks

/** A failure whose code and fixed Chinese message reach the console. */
export function publishError(
  code: string,
  message: string,
  diagnostic?: FailureDetails,
): UserFacingError & FailureMarks {
  return Object.assign(new UserFacingError(code, message), diagnostic && { diagnostic })
}

export function publishFail(code: string, message: string, diagnostic?: FailureDetails): never {
  throw publishError(code, message, diagnostic)
}

/** A failure with a code for logs and callers; the console hears its channel's general one. */
export class CodedError extends Error {
  readonly code: string

  constructor(code: string, message: string) {
    super(message)
    this.name = 'CodedError'
    this.code = code
  }
}

/** The marks of whatever was thrown. Writing to the answer marks the error itself. */
export function marksOf(error: unknown): FailureMarks {
  return typeof error === 'object' && error !== null ? error : {}
}

/** Whether a status rules on the request. Any other speaks of the service's own trouble, whatever the code. */
export function isRulingStatus(status: number): boolean {
  return status >= 400 && status < 500 && status !== 429
}

const isOpenCode = oneOf(['CLOUD_UNAVAILABLE', 'CLOUD_REQUEST_FAILED', 'INVALID_SERVER_RESPONSE'])

/** Whether the service gave no answer that could be used, so that nobody knows what it has done. */
export function isUnanswered(error: unknown): boolean {
  const { code, isRefusal = !isOpenCode(code) } = marksOf(error)
  return !isRefusal
}
