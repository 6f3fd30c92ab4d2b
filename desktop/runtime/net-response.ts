/*
 * Turns a reply into the readable stream that the host receives, with the status and headers set
 * on it as properties. The body comes from an async generator, which pulls a chunk only when the
 * stream wants more and translates failures into network errors on the way.
 */
import type http from 'node:http'
import { pipeline, Readable } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import type * as Electron from 'electron'
import { groupHeaders, lowerCased } from './headers.ts'
import type { Reply } from './net-exchange.ts'
import { netError, toNetError } from './net-transport.ts'

export type IncomingMessageStandIn = Readable &
  Pick<
    Electron.IncomingMessage,
    | 'statusCode'
    | 'statusMessage'
    | 'headers'
    | 'rawHeaders'
    | 'httpVersion'
    | 'httpVersionMajor'
    | 'httpVersionMinor'
  >

/** The answer as the host gets it: decoded, and read no faster than the host reads. */
export function createIncomingMessage(reply: Reply, method: string): IncomingMessageStandIn {
  // Names are lower-cased before grouping, so `Vary: a` and `vary: b` become one `vary` of `a, b`.
  // Cookies stay a list, since a cookie may hold commas itself.
  const headers = Object.entries(groupHeaders(lowerCased(reply.headers))).map(([name, values]) => [
    name,
    name === 'set-cookie' ? values : values.join(', '),
  ])
  const hasBody = method !== 'HEAD' && !BODILESS.has(reply.statusCode)
  const body = hasBody && reply.message ? readBody(reply.message) : []
  return Object.assign(Readable.from(body, { objectMode: false }), {
    statusCode: reply.statusCode,
    statusMessage: reply.statusMessage,
    headers: Object.fromEntries(headers) as Record<string, string | string[]>,
    rawHeaders: reply.headers.flatMap(({ name, value }) => [name, value]),
    httpVersion: '1.1',
    httpVersionMajor: 1,
    httpVersionMinor: 1,
  })
}

/** Answers that only speak of a body. */
export const BODILESS = new Set([101, 204, 205, 304])

const DECODERS: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
}

async function* readBody(message: http.IncomingMessage): AsyncGenerator<Buffer> {
  // Without a decoder for the encoding the bytes pass as they came.
  const decoder = DECODERS[message.headers['content-encoding'] ?? '']?.()
  // Its failures come out of the last stream.
  const body = decoder ? pipeline(message, decoder, () => {}) : message
  try {
    for await (const chunk of body) yield chunk as Buffer
  } catch (error) {
    // A connection reset before the message was complete counts as a length mismatch only if the
    // server had announced a length.
    const cut = (error as NodeJS.ErrnoException).code === 'ECONNRESET' && !message.complete
    throw cut && message.headers['content-length'] !== undefined
      ? netError('ERR_CONTENT_LENGTH_MISMATCH')
      : toNetError(error)
  }
}
