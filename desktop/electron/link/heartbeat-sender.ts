/*
 * Posts one heartbeat and turns whatever comes back into an outcome: recorded, unregistered or
 * failed with a reason. A reply of 400 is taken as a refusal of newer members, so the same
 * heartbeat is posted again in up to three smaller forms. Leaving out monitorControl or monitoring
 * is remembered for 30 minutes in state that all users of the sender share. Heartbeats within that
 * time start out smaller and save the refused posts.
 */
import { isRecord } from '#bridge/shapes.ts'
import type { HttpFetch } from '../core/http.ts'
import { discardBody, readBody } from '../core/response-body.ts'
import { deadline } from '../core/timers.ts'
import { connectionFailure, type ConnectionReason } from './connection-failure.ts'
import {
  desktopConnectionHeaders,
  type ClientInfo,
  type ConnectionHealth,
} from './connection-info.ts'

const REQUEST_MS = 12_000
const REPLY_LIMIT_BYTES = 64 * 1024
const SUPPRESSION_MS = 30 * 60_000

/** What the service learns of a client every minute. A part that can't be read is left out. */
export interface HeartbeatPayload {
  clientInfo: ClientInfo
  connection: ConnectionHealth
  diagnostics?: unknown
  publishing?: unknown
  monitoring?: unknown
  monitorControl?: unknown
  queue?: unknown
  update?: unknown
}

export type HeartbeatOutcome =
  | { state: 'ok' }
  | { state: 'unregistered' }
  | { state: 'failed'; reason: ConnectionReason; httpStatus?: number }

export interface HeartbeatSenderOptions {
  apiBase: string
  fetch: HttpFetch
  clock: () => number
}

/**
 * Only these two members can be suppressed; the others go out whenever they have a value.
 */
type Newer = 'monitorControl' | 'monitoring'

/**
 * Sends heartbeats in a form that the service takes: an older one refuses members that it doesn't
 * know, and then gets the same heartbeat without them.
 */
export class HeartbeatSender {
  private readonly options: HeartbeatSenderOptions
  /**
   * Times in milliseconds of the sender's clock; 0 lies in the past, so nothing is suppressed at
   * first.
   */
  private readonly suppressedUntil: Record<Newer, number> = { monitorControl: 0, monitoring: 0 }

  constructor(options: HeartbeatSenderOptions) {
    this.options = options
  }

  async send(
    token: string,
    payload: HeartbeatPayload,
    signal: AbortSignal,
  ): Promise<HeartbeatOutcome> {
    try {
      const reply = await this.deliver(token, this.withoutSuppressed(payload), signal)
      if (!reply.ok) {
        // The status alone decides here, so the body is dropped unread.
        await discardBody(reply)
        return { state: 'failed', reason: 'http-rejected', httpStatus: reply.status }
      }
      const text = (await readBody(reply, REPLY_LIMIT_BYTES)).toString()
      // A successful status isn't enough: a reply without a clear yes or a known no counts as an
      // invalid acknowledgement.
      return parseAcknowledgement(text) ?? { state: 'failed', reason: 'invalid-ack' }
    } catch (error) {
      // A failed connection, a passed deadline, an abort and a body that can't be read end up
      // here, so the caller gets an outcome for them instead of an exception.
      return { state: 'failed', reason: connectionFailure(error) }
    }
  }

  private async deliver(
    token: string,
    payload: HeartbeatPayload,
    signal: AbortSignal,
  ): Promise<Response> {
    let sent = payload
    let reply = await this.post(token, sent, signal)
    // Ordered from the smallest loss to the largest. Each step starts from the last form sent, so
    // a heartbeat refused three times has lost both members.
    for (const reduce of [
      withoutAssistance,
      (refused: HeartbeatPayload) => this.suppress('monitorControl', refused),
      (refused: HeartbeatPayload) => this.suppress('monitoring', refused),
    ]) {
      // Any status but 400 ends the reductions: the remaining rounds find nothing to do and that
      // reply is returned.
      const smaller = reply.status === 400 ? reduce(sent) : undefined
      // A step with nothing to remove is skipped without a post, since the same body would only be
      // refused again.
      if (!smaller) continue
      await discardBody(reply)
      sent = smaller
      reply = await this.post(token, sent, signal)
    }
    return reply
  }

  private post(token: string, payload: HeartbeatPayload, signal: AbortSignal): Promise<Response> {
    const { apiBase, fetch } = this.options
    // The leading slash makes the path replace any path in apiBase, so only its origin counts.
    return fetch(new URL('/api/auth/device-activity', apiBase).href, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': 'application/json',
        'X-VYR-Client': 'desktop',
        ...desktopConnectionHeaders(payload.clientInfo, payload.connection),
      },
      body: JSON.stringify(payload),
      redirect: 'manual',
      signal: deadline(REQUEST_MS, signal),
    })
  }

  /** Leaves the member out, from now on for all windows. */
  private suppress(member: Newer, payload: HeartbeatPayload): HeartbeatPayload | undefined {
    // A member that wasn't sent can't be the cause of the refusal, so it isn't suppressed.
    if (payload[member] === undefined) return undefined
    this.suppressedUntil[member] = this.options.clock() + SUPPRESSION_MS
    // The key stays with the value undefined, which JSON.stringify leaves out of the body.
    return { ...payload, [member]: undefined }
  }

  private withoutSuppressed(payload: HeartbeatPayload): HeartbeatPayload {
    const { monitorControl, monitoring } = this.suppressedUntil
    // One reading of the clock serves both members. The comparison is strict, so a member returns
    // at the very millisecond its time is up.
    const now = this.options.clock()
    return {
      ...payload,
      ...(now < monitorControl && { monitorControl: undefined }),
      ...(now < monitoring && { monitoring: undefined }),
    }
  }
}

/** The same without what AI assistance did for the engines; undefined if it did nothing. */
function withoutAssistance(payload: HeartbeatPayload): HeartbeatPayload | undefined {
  // Unlike the other two reductions this one leaves no trace, so the next heartbeat tries the AI
  // members again.
  const { monitorControl } = payload
  if (!isRecord(monitorControl) || !Array.isArray(monitorControl.engines)) return undefined
  // Entries that aren't records are dropped from the reduced list, because there is nothing to
  // spread from them.
  const engines = monitorControl.engines.filter(isRecord)
  if (!engines.some((engine) => 'aiAssisted' in engine || 'aiVerdict' in engine)) return undefined
  const plain = engines.map((engine) => ({
    ...engine,
    aiAssisted: undefined,
    aiVerdict: undefined,
  }))
  return { ...payload, monitorControl: { ...monitorControl, engines: plain } }
}

function parseAcknowledgement(text: string): HeartbeatOutcome | undefined {
  try {
    const reply: unknown = JSON.parse(text)
    if (!isRecord(reply)) return undefined
    // Only the boolean true counts; a text such as "true" leads to an invalid acknowledgement.
    if (reply.recorded === true) return { state: 'ok' }
    const unregistered = reply.recorded === false && reply.reason === 'device-unregistered'
    return unregistered ? { state: 'unregistered' } : undefined
  } catch {
    // A body that isn't JSON is treated like JSON of the wrong shape.
    return undefined
  }
}
