import { platformOfCode } from '#bridge/publishing-failure-code.ts'
import { isWhole, oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'

const isPublishingCode = oneOf([
  'PUBLISHING_SCRIPTS_UNAVAILABLE',
  'PUBLISH_SCENE_SNAPSHOT',
  'RECEIPT_RECOVERY_UNAVAILABLE',
  'RESULT_RECHECK_UNSUPPORTED',
  'REVIEW_IN_USE',
  'PUBLISH_OPERATION_FAILED',
  'INVALID_PLATFORM_RECEIPT',
  'INVALID_PLATFORM_STAGE',
  'INVALID_SERVER_RESPONSE',
  'UNEXPECTED_ERROR',
  'EXECUTION_STOPPED',
  'SESSION_CHANGED',
  'CREDENTIAL_MISSING',
  'CREDENTIAL_CHANGED',
  'QUEUE_STOPPED',
  'PUBLISH_LEASE_ENDED',
  'PUBLISH_STATE_CONFLICT',
  'CLOUD_UNAVAILABLE',
  'CLOUD_REQUEST_FAILED',
])

/**
 * A request of the service that failed is missing here on purpose: its code doesn't tell a refusal
 * from a breakdown. The observed HTTP client, which sees the status, reports breakdowns.
 */
const isIncidentCode = oneOf([
  'PUBLISHING_SCRIPTS_UNAVAILABLE',
  'AUTH_NAVIGATION_BLOCKED',
  'AUTH_PAGE_LOAD_FAILED',
  'AUTH_WINDOW_START_FAILED',
  'ENGINE_INPUT_CHANGED',
  'ENGINE_INPUT_NOT_READY',
  'ENGINE_FOCUS_REQUIRED',
  'ENGINE_PAGE_NOT_READY',
  'ENGINE_NAVIGATION_BLOCKED',
  'ENGINE_RECOVERY_PENDING',
  'MONITOR_EVIDENCE_CONFLICT',
  'NATIVE_OPERATION_FAILED',
  'PUBLISH_OPERATION_FAILED',
  'MONITOR_OPERATION_FAILED',
  'INVALID_SERVER_RESPONSE',
  'ENCRYPTION_UNAVAILABLE',
  'INVALID_PLATFORM_RECEIPT',
  'INVALID_PLATFORM_STAGE',
])

const INCIDENT_FORMS = [
  /^PUBLISH_PAGE_(?:OPEN_FAILED|TIMEOUT|DNS_FAILED|NETWORK_FAILED|TLS_FAILED|SESSION_FAILED|ACCESS_BLOCKED)$/u,
  /^(?:VAULT|MONITOR_STORE|JOURNAL)_(?:ENCRYPT_FAILED|READ_FAILED|REMOVE_FAILED|UNREADABLE|WRITE_FAILED)$/u,
]
/** Of the codes that platforms and engines make. */
const PAGE_INCIDENT =
  /^[A-Z]+_[A-Z_]*(?:FAILED|TIMEOUT|UNAVAILABLE|MISMATCH|MISSING|NOT_FOUND|NOT_SAVED|NOT_CLEARED|AMBIGUOUS|CONTENT_CHANGED)$/u

/** Whether a text has the form of the host's failure codes. */
export function isFailureCode(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Z][A-Z0-9_]{0,79}$/u.test(value)
}

/** Whether a code is one of a platform's or an engine's own. */
export function isPageFailureCode(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Z]+_[A-Z_]{1,60}$/u.test(value) && hasPageOwner(value)
}

/** The code under which a failed publishing is reported and kept. */
export function publishingFailureCode(error: unknown): string {
  const code = membersOf(error).code
  const isPlatformCode = isPageFailureCode(code) && platformOfCode(code) !== undefined
  return isPublishingCode(code) || isPlatformCode ? code : 'PUBLISH_OPERATION_FAILED'
}

/** The code of a failure that we should hear of, or null for an outcome that is part of normal use. */
export function diagnosticFailureCode(error: unknown): string | null {
  const { name, status, code } = membersOf(error)
  if (name === 'AbortError' || isWhole(status, 400, 499)) return null
  if (!code) return 'UNEXPECTED_ERROR'
  if (!isFailureCode(code)) return null
  const isIncident =
    isIncidentCode(code) ||
    INCIDENT_FORMS.some((form) => form.test(code)) ||
    (PAGE_INCIDENT.test(code) && hasPageOwner(code))
  return isIncident ? code : null
}

function hasPageOwner(code: string): boolean {
  return code.startsWith('ENGINE_') || platformOfCode(code) !== undefined
}
