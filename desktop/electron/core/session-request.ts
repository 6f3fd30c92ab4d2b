import type { Session } from 'electron'
import { httpFetch, type HttpInit } from './http.ts'
import { discardBody, readBody } from './response-body.ts'
import { deadline } from './timers.ts'

export interface SessionRequest extends Pick<HttpInit, 'method' | 'headers' | 'redirect'> {
  url: string
  body?: string
  timeoutMs: number
  maxBytes: number
  /** For a server whose refusals can only be told apart by their words. */
  readsRefusals?: boolean
  signal?: AbortSignal
}

export interface SessionReply {
  status: number
  headers: Headers
  /** Empty when the server turned the session away: its words about that are read only on request. */
  text: string
}

/**
 * Asks an outside server as a browser session's own pages would, with its cookies. Throws unless the
 * whole answer arrives within both limits; a time-out is named "TimeoutError".
 */
export async function sessionRequest(
  session: Session,
  { url, timeoutMs, maxBytes, readsRefusals, signal, ...init }: SessionRequest,
): Promise<SessionReply> {
  const limit = deadline(timeoutMs, signal)
  try {
    const response = await httpFetch(url, { ...init, session, signal: limit })
    const { status, headers } = response
    if (turnsAway(status) && !readsRefusals) {
      await discardBody(response)
      return { status, headers, text: '' }
    }
    const body = await readBody(response, maxBytes)
    return { status, headers, text: new TextDecoder().decode(body) }
  } catch (error) {
    limit.throwIfAborted()
    throw error
  }
}

const REFUSALS = [301, 302, 303, 307, 308, 401, 403]

/** Whether a server refuses the session or sends it elsewhere, mostly to sign in. */
export function turnsAway(status: number): boolean {
  return REFUSALS.includes(status)
}
