import type { Readable } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { net, type IncomingMessage, type Session } from 'electron'
import { toWebStream } from './web-stream.ts'

export interface HttpInit {
  method?: string
  headers?: Record<string, string> | Headers
  /** A list is sent as one body with its full length. */
  body?: string | Uint8Array | readonly Uint8Array[]
  signal?: AbortSignal
  /** "manual" answers a redirect as it is; "error", the default, fails it. */
  redirect?: 'manual' | 'error'
  /** Sends and keeps the cookies of this session. Without one no cookie goes out or stays. */
  session?: Session
}

/** The host's HTTP client. Every service takes it as a collaborator. */
export type HttpFetch = (url: string, init?: HttpInit) => Promise<Response>

/**
 * Requests through the browser's network stack, so that the system's proxy and certificates count
 * as they do in windows. Unlike its fetch, this one can show a redirect.
 */
export const httpFetch: HttpFetch = async (url, init = {}) => {
  const { signal, session } = init
  // In one piece: the request copies all that it holds at every write.
  const body = isList(init.body) ? await joinPieces(init.body) : init.body
  signal?.throwIfAborted()
  const request = net.request({
    url,
    method: init.method ?? 'GET',
    redirect: 'manual',
    credentials: session ? 'include' : 'omit',
    session,
    cache: 'no-store',
  })
  new Headers(init.headers).forEach((value, name) => request.setHeader(name, value))

  let reply: Readable | undefined
  const abort = (): void => {
    reply?.destroy(signal?.reason as Error)
    request.abort()
  }
  const settle = (): void => signal?.removeEventListener('abort', abort)
  signal?.addEventListener('abort', abort, { once: true })

  const answer = new Promise<Response>((resolve, reject) => {
    request.on('response', (message) => {
      reply = message as unknown as Readable
      reply.once('close', () => {
        settle()
        // An answer that is left half read would keep its connection.
        request.abort()
      })
      resolve(toResponse(message, reply))
    })
    request.on('redirect', (status, _method, _url, headers) => {
      if (init.redirect === 'manual') {
        resolve(new Response(null, { status, headers: toHeaders(headers) }))
      } else {
        reject(new TypeError('the server redirected a request that allows no redirect'))
      }
      request.abort()
    })
    request.on('error', reject)
    request.on('abort', () => reject(new Error('the request was aborted')))
  })
  answer.catch(() => {}) // a body that can't be written ends the request before anybody waits
  try {
    if (body !== undefined) request.write(writable(body))
    request.end()
    return await answer
  } catch (error) {
    request.abort()
    signal?.throwIfAborted()
    throw error
  } finally {
    if (!reply) settle()
  }
}

function isList(body: HttpInit['body']): body is readonly Uint8Array[] {
  return Array.isArray(body)
}

const BYTES_PER_TURN = 1024 * 1024

/** Takes turns with other work: copying a video into fresh memory at once would hold the host. */
async function joinPieces(pieces: readonly Uint8Array[]): Promise<Uint8Array> {
  const whole = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0))
  let filled = 0
  let turnEnd = BYTES_PER_TURN
  for (const piece of pieces) {
    if (filled >= turnEnd) {
      await setImmediate()
      turnEnd = filled + BYTES_PER_TURN
    }
    whole.set(piece, filled)
    filled += piece.length
  }
  return whole
}

function writable(body: string | Uint8Array): string | Buffer {
  if (typeof body === 'string') return body
  return Buffer.from(body.buffer, body.byteOffset, body.byteLength)
}

const BODILESS = new Set([204, 205, 304])

/** Asynchronous because it throws for a status beyond 599, and no listener of a request may throw. */
async function toResponse(message: IncomingMessage, body: Readable): Promise<Response> {
  const init = { status: message.statusCode, headers: toHeaders(message.headers) }
  if (BODILESS.has(message.statusCode)) {
    body.on('error', () => {}).resume() // nobody waits for what doesn't come
    return new Response(null, init)
  }
  return new Response(toWebStream(body), init)
}

function toHeaders(received: Record<string, string | string[]>): Headers {
  const headers = new Headers()
  for (const [name, values] of Object.entries(received)) {
    for (const value of [values].flat()) headers.append(name, asBytes(value))
  }
  return headers
}

/** The browser decodes Chinese file names and the like, while headers hold bytes only. */
function asBytes(value: string): string {
  return /[^\0-\xff]/u.test(value) ? Buffer.from(value).toString('latin1') : value
}
