/*
 * Builds `fetch` on top of the request class. `Request` settles the arguments, addresses other
 * than http and https go to the scheme handler, and the rest becomes a request whose events settle
 * one promise. It resolves once the answer's headers are there; the body follows as a stream.
 */
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { toWebStream } from '../../electron/core/web-stream.ts'
import type { RequestingSession } from './net-exchange.ts'
import { ClientRequestStandIn } from './net-request.ts'
import { BODILESS, type IncomingMessageStandIn } from './net-response.ts'
import { askHandler } from '../session/scheme.ts'

/** `fetch` for the host, with the cookies of a session unless the call omits them. */
export async function fetchIn(
  session: RequestingSession,
  input: string | Request,
  init?: RequestInit,
): Promise<Response> {
  const request = new Request(input, init)
  const { url, method, redirect, signal } = request
  signal.throwIfAborted()
  if (!/^https?:/u.test(url)) return askHandler(request)

  const origin = request.headers.get('origin') ?? undefined
  const call = new ClientRequestStandIn(
    {
      url,
      method,
      redirect,
      headers: Object.fromEntries(request.headers),
      origin,
      // Only a page has an origin that an address could be the same as.
      credentials:
        request.credentials === 'same-origin' && !origin ? 'include' : request.credentials,
    },
    session,
  )
  return new Promise((resolve, reject) => {
    let answer: IncomingMessageStandIn | undefined
    const abort = (): void => {
      const reason = signal.reason as Error
      reject(reason)
      // This goes before `abort`, which destroys the answer without a reason: only the first
      // destruction of a stream counts.
      answer?.destroy(reason)
      call.abort()
    }
    signal.addEventListener('abort', abort, { once: true })
    const settle = (): void => signal.removeEventListener('abort', abort)
    call.on('error', reject).once('error', settle)
    call.on('response', (response: IncomingMessageStandIn) => {
      // The listener on the signal stays until the answer has closed, so aborting still works
      // while the body is read.
      answer = response.once('close', settle)
      resolve(toResponse(response, method))
    })
    if (request.body) {
      // Piping also ends the request when the body is through; without a body `end` has to be
      // called.
      pipeline(Readable.fromWeb(request.body), call).catch(reject)
    } else {
      call.end()
    }
  })
}

function toResponse(answer: IncomingMessageStandIn, method: string): Response {
  const hasBody = method !== 'HEAD' && !BODILESS.has(answer.statusCode)
  // A stream that nobody reads would not come to its end, so what is not handed on is drained.
  if (!hasBody) answer.resume()
  return new Response(hasBody ? toWebStream(answer) : null, {
    status: answer.statusCode,
    statusText: answer.statusMessage,
    headers: Object.entries(answer.headers).map(([name, value]) => [
      name,
      [value].flat().join(', '),
    ]),
  })
}
