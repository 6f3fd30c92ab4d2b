import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import type { ClientInfo } from '../../link/connection-info.ts'
import type { DetailFilters } from '../events/diagnostic-details.ts'
import { diagnosticEvent } from '../events/diagnostic-event.ts'
import type { ReportedEvent } from './error-log-report.ts'
import { flag, form, pick, readIdentifier } from '../events/value-readers.ts'

/** An event that waits to reach the service. Nothing of it but `reportId` ever changes. */
export interface OutboxItem extends ReportedEvent {
  /** Equal events have equal keys. */
  key: string
  /** The service's name for the report, once it has it. */
  reportId?: string
}

/** An event that needn't be reported again. */
export interface SeenEvent {
  key: string
  time: number
}

/** How the last deliveries went. */
export interface DeliveryHealth {
  lastAttemptAt?: number
  lastSuccessAt?: number
  lastStatus?: string
}

export interface OutboxContent {
  /** Oldest first, like the seen ones. */
  pending: OutboxItem[]
  seen: SeenEvent[]
  health: DeliveryHealth
}

export const MAX_PENDING = 64
export const MAX_SEEN = 256

const STATUS = /^(?:ok|uploading|network-error|invalid-ack|bundle-unavailable|http-[1-5]\d\d)$/u

/** Unlike identifiers within events, these are used as they came. */
export function isIdentifier(value: unknown): value is string {
  return readIdentifier(value) !== undefined
}

const version = form(/^[A-Za-z0-9.+-]{1,80}$/u)
const ENVIRONMENT = {
  appVersion: version,
  electronVersion: version,
  chromeVersion: version,
  nodeVersion: version,
  platform: version,
  arch: version,
  buildRevision: form(/^(?:development|unknown|[0-9a-f]{40})$/u),
  packaged: flag,
}

/** What reports may tell of this computer and this build. */
export function environment(clientInfo: unknown): ClientInfo {
  return pick(clientInfo, ENVIRONMENT)
}

export function storedOutbox(ownerId: string, { pending, seen, health }: OutboxContent) {
  return { format: 1, ownerHash: sha256(ownerId), pending, seen, health }
}

/** What can be used of an owner's file: nothing of another owner's, and no item that has changed. */
export function parseOutbox(
  value: unknown,
  ownerId: string,
  now: number,
  filters?: DetailFilters,
): OutboxContent | undefined {
  if (!isRecord(value) || value.format !== 1 || value.ownerHash !== sha256(ownerId))
    return undefined
  const { pending, seen, health } = value
  if (!Array.isArray(pending) || !Array.isArray(seen)) return undefined
  return {
    pending: pending.slice(-MAX_PENDING).flatMap((item) => parseItem(item, filters) ?? []),
    seen: seen.slice(-MAX_SEEN).flatMap((event) => parseSeen(event) ?? []),
    health: pick(health, {
      lastAttemptAt: (time) => (isWhole(time, 0, now) ? time : undefined),
      lastSuccessAt: (time) => (isWhole(time, 0, now) ? time : undefined),
      lastStatus: form(STATUS),
    }),
  }
}

function parseItem(value: unknown, filters: DetailFilters | undefined): OutboxItem | undefined {
  if (!isRecord(value)) return undefined
  const { key, clientEventId, collectedAt, clientInfo, reportId } = value
  const event = diagnosticEvent(value.event, filters)
  if (!event || !isIdentifier(clientEventId) || !isSha256(key)) return undefined
  if (typeof collectedAt !== 'string' || isNaN(Date.parse(collectedAt))) return undefined
  return {
    key,
    clientEventId,
    collectedAt,
    clientInfo: environment(clientInfo),
    event,
    ...(isIdentifier(reportId) && { reportId }),
  }
}

function parseSeen(value: unknown): SeenEvent | undefined {
  if (!isRecord(value) || !isSha256(value.key)) return undefined
  const { key, time } = value
  return typeof time === 'number' && isFinite(time) ? { key, time } : undefined
}
