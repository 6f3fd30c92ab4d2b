import { isRecord } from '#bridge/shapes.ts'
import { findJson } from '../../core/foreign-data.ts'
import { turnsAway, type SessionReply } from '../../core/session-request.ts'
import type { EngineState } from '../catalogue/engine-state.ts'

export interface ProbeAnswer {
  /** "unavailable" proves nothing either way. */
  status: 'verified' | 'rejected' | 'unavailable'
  reason: string
}

/** The one read-only request by which an engine's own service tells whether a session is signed in. */
export interface AccountCheck {
  url: string
  /** Sent by POST. */
  body?: string
  /** Those without a value are left out. */
  headers: Record<string, string | undefined>
  /** Nothing for a reply that it doesn't understand. */
  judge: (reply: SessionReply) => ProbeAnswer | undefined
  /** The reason when there is no reply, or none that is understood. */
  unavailable: string
}

export const verified = (reason: string): ProbeAnswer => ({ status: 'verified', reason })
export const rejected = (reason: string): ProbeAnswer => ({ status: 'rejected', reason })
export const unavailable = (reason: string): ProbeAnswer => ({ status: 'unavailable', reason })

export type Members = Record<string, unknown>

/** For a service that answers a JSON object, and turns away those whom it doesn't know. */
export function judgeJson(
  refusal: string,
  judgeBody: (body: Members) => ProbeAnswer | undefined,
): AccountCheck['judge'] {
  return ({ status, text }) => {
    if (turnsAway(status)) return rejected(refusal)
    const body = findJson(text)
    return status === 200 && isRecord(body) ? judgeBody(body) : undefined
  }
}

export function isRefusal(status: number): boolean {
  return status === 401 || status === 403
}

export function says(value: unknown, words: RegExp): boolean {
  return typeof value === 'string' && words.test(value)
}

/** Guests have the id 0. */
export function isUserId(value: unknown): boolean {
  if (typeof value === 'number') return Number.isFinite(value) && value > 0
  return typeof value === 'string' && !['', '0'].includes(value.trim())
}

export function cookieValue({ cookies }: EngineState, name: string): string | undefined {
  return cookies.find((cookie) => cookie.name === name && cookie.value)?.value
}
