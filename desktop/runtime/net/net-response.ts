/*
 * Makes the stream that the host reads an answer from. The constructor copies status and headers,
 * then pipes the message, through a decoder if there is one for its encoding, into the object
 * itself, so a slow reader holds back the whole chain. `_destroy` turns a failure anywhere in that
 * chain into a network error.
 */
import { PassThrough, pipeline } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import type * as Electron from 'electron'
import { groupHeaders, lowerCased } from './headers.ts'
import type { Reply } from './net-exchange.ts'
import { netError, toNetError } from './net-transport.ts'

/** Answers that only speak of a body. */
export const BODILESS = new Set([101, 204, 205, 304])

const DECODERS: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
}

/** An answer as the host gets it: decoded, and read no faster than the host reads. */
export class IncomingMessageStandIn extends PassThrough implements IncomingMessageInterface {
  readonly statusCode: number
  readonly statusMessage: string
  readonly headers: Record<string, string | string[]> = {}
  readonly rawHeaders: string[]
  readonly httpVersion = '1.1'
  readonly httpVersionMajor = 1
  readonly httpVersionMinor = 1

  private readonly message: Reply['message']

  constructor({ statusCode, statusMessage, headers, message }: Reply, method: string) {
    super()
    this.statusCode = statusCode
    this.statusMessage = statusMessage
    this.rawHeaders = headers.flatMap(({ name, value }) => [name, value])
    for (const [name, values] of Object.entries(groupHeaders(lowerCased(headers)))) {
      // `set-cookie` stays a list even with one entry; values of other repeated headers become one
      // text, as in `a, b`.
      this.headers[name] = name === 'set-cookie' ? values : values.join(', ')
    }
    this.message = message
    if (!message || method === 'HEAD' || BODILESS.has(statusCode)) {
      // Drained, since nobody else will read it; the host gets a stream that ends at once.
      message?.resume()
      this.end()
      return
    }
    const decoder = DECODERS[message.headers['content-encoding'] ?? '']
    // Whatever fails ends this stream, which tells it.
    pipeline([message, ...(decoder ? [decoder()] : []), this], () => {})
  }

  override _destroy(
    error: NodeJS.ErrnoException | null,
    callback: (error?: Error | null) => void,
  ): void {
    // A reply without a message counts as complete, so its failures are not taken for a cut
    // answer.
    const { complete = true, headers = {} } = this.message ?? {}
    // A reset midway through an announced length is reported as a length mismatch; without that
    // header it is translated like other failures.
    const isCut = !complete && error?.code === 'ECONNRESET' && headers['content-length']
    if (isCut) callback(netError('ERR_CONTENT_LENGTH_MISMATCH'))
    else callback(error && toNetError(error))
  }
}

type IncomingMessageInterface = Pick<
  Electron.IncomingMessage,
  | 'headers'
  | 'httpVersion'
  | 'httpVersionMajor'
  | 'httpVersionMinor'
  | 'rawHeaders'
  | 'statusCode'
  | 'statusMessage'
>
