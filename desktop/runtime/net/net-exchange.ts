/*
 * Carries one request of the host through its session and over the network. Listeners are asked
 * before the request, before its headers leave and when the answer's headers arrive; each can
 * cancel, and the first can redirect without anything being sent. Following redirects and
 * answering logins is left to the caller, who also gets the body unread in `message`.
 */
import type { IncomingMessage } from 'node:http'
import type { CookiesStandIn } from '../session/cookies.ts'
import {
  joinHeaders,
  listHeaders,
  mergeHeaders,
  type HeaderEntry,
  type HeaderRecord,
} from './headers.ts'
import type { Step } from './net-steps.ts'
import { netError, send } from './net-transport.ts'
import { describeReply } from '../session/web-request-details.ts'
import type { RequestDetails, WebRequestStandIn } from '../session/web-request.ts'

/** What a request of the host needs of its session. */
export interface RequestingSession {
  readonly cookies: Pick<CookiesStandIn, 'header' | 'store'>
  readonly webRequest: WebRequestStandIn
  /** The headers that say who asks. */
  identity(): HeaderRecord
  /** Ends whatever is under way when the session closes its connections. */
  connections(): AbortSignal
}

export interface Reply {
  statusCode: number
  statusMessage: string
  headers: HeaderEntry[]
  /** Absent when a listener redirected the request before it left. */
  message?: IncomingMessage
}

/** One request and its answer; the session's listeners are asked and its cookies kept. */
export async function exchange(
  session: RequestingSession,
  { url, method, headers, body }: Step,
  details: RequestDetails,
  withCookies: boolean,
  signal: AbortSignal,
): Promise<Reply> {
  const { cookies, webRequest } = session
  // A body that is streamed can't be shown to listeners without consuming it, so they see no
  // upload data for it.
  const before = await webRequest.ask('onBeforeRequest', {
    ...details,
    uploadData: body && !('pipe' in body) ? body.map((bytes) => ({ bytes })) : [],
  })
  if (before.cancel) throw netError('ERR_BLOCKED_BY_CLIENT')
  if (before.redirectURL) {
    const location = { name: 'Location', value: before.redirectURL }
    return { statusCode: 307, statusMessage: 'Internal Redirect', headers: [location] }
  }

  const cookie = withCookies ? await cookies.header(url) : ''
  // Later records win: a header of the request replaces the session's, and the session's cookies
  // replace a cookie header that the request brought.
  const ownHeaders = mergeHeaders(
    session.identity(),
    Object.fromEntries(headers),
    cookie ? { Cookie: cookie } : {},
  )
  const sending = await webRequest.ask('onBeforeSendHeaders', {
    ...details,
    requestHeaders: joinHeaders(ownHeaders),
  })
  if (sending.cancel) throw netError('ERR_BLOCKED_BY_CLIENT')
  const sent = sending.requestHeaders ?? ownHeaders
  webRequest.tell('onSendHeaders', { ...details, requestHeaders: joinHeaders(sent) })

  const message = await send({ url, method, headers: sent, body, signal })
  const { statusCode = 0, statusMessage = '', rawHeaders } = message
  // Cookies are kept before listeners see the answer, from the server's own headers, so neither a
  // cancel nor changed headers affect them.
  if (withCookies) await cookies.store(url, message.headers['set-cookie'] ?? [])
  const received = pairs(rawHeaders)
  const answer = await webRequest.ask('onHeadersReceived', {
    ...details,
    ...describeReply({ statusCode, statusMessage, headers: received }),
  })
  if (answer.cancel) {
    message.destroy()
    throw netError('ERR_BLOCKED_BY_CLIENT')
  }
  // A listener's status line `HTTP/1.1 404 Not Found` gives 404; without one the server's code
  // stays.
  return {
    statusCode: Number(/^\S+ (\d+)/u.exec(answer.statusLine ?? '')?.[1] ?? statusCode),
    statusMessage,
    headers: answer.responseHeaders ? listHeaders(answer.responseHeaders) : received,
    message,
  }
}

/**
 * Node lists raw headers flat: `['A', '1', 'B', '2']` becomes A with 1 and B with 2.
 */
function pairs(rawHeaders: readonly string[]): HeaderEntry[] {
  return rawHeaders.flatMap((name, index) =>
    index % 2 === 0 ? [{ name, value: rawHeaders[index + 1] ?? '' }] : [],
  )
}
