import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { PassThrough, Readable, Transform, type TransformCallback } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type * as Electron from 'electron'
import { toWebStream } from '../../electron/core/web-stream.ts'

/**
 * The client's own scheme. A plain browser knows none, so the pages of `vyr://app` live at
 * `http://app.vyr.localhost`, an address that browsers trust like a secure one, and a server of
 * this process answers there by calling the host's handler.
 */

type Handler = Parameters<Electron.Protocol['handle']>[1]

const SCHEME = 'vyr'
const PAGE_ADDRESS = /^http:\/\/([^/?#:@]+)\.vyr\.localhost(?::80)?(?=[/?#]|$)/iu
const HOST_ADDRESS = /^vyr:\/\/([^/?#]*)/iu

let handler: Handler | undefined
let server: Promise<{ port: number }> | undefined

/** An address of the browser as the host knows it. */
export function toHost(pageUrl: string): string {
  return pageUrl.replace(PAGE_ADDRESS, `${SCHEME}://$1`)
}

/** An address of the host as the browser knows it. */
export function toPage(hostUrl: string): string {
  return hostUrl.replace(HOST_ADDRESS, 'http://$1.vyr.localhost')
}

export const protocol = {
  registerSchemesAsPrivileged(customSchemes) {
    if (server) throw new Error('Schemes must be registered before the application is ready')
    for (const { scheme } of customSchemes) requireOurs(scheme)
  },
  handle(scheme, newHandler) {
    requireOurs(scheme)
    if (handler) throw new Error(`The scheme ${scheme} has a handler already`)
    handler = newHandler
  },
  unhandle(scheme) {
    if (scheme !== SCHEME || !handler) throw new Error(`The scheme ${scheme} has no handler`)
    handler = undefined
  },
  isProtocolHandled: (scheme) => scheme === SCHEME && handler !== undefined,
} satisfies Partial<Electron.Protocol>

/** Starts with the browser, which is told the port. */
export function schemeServer(): Promise<{ port: number }> {
  server ??= new Promise((resolve, reject) => {
    const listener = createServer(
      { requestTimeout: 0, keepAliveTimeout: 0 },
      (request, response) => {
        answer(request, response).catch(() => response.destroy())
      },
    )
    listener.once('error', reject)
    listener.listen(0, '127.0.0.1', () => {
      listener.unref()
      resolve({ port: (listener.address() as AddressInfo).port })
    })
  })
  return server
}

/** Fails like a request to a scheme that nobody knows while there is no handler. */
export async function askHandler(request: Request): Promise<Response> {
  const response = await handler?.(request)
  if (!response || response.type === 'error') throw new Error('net::ERR_UNKNOWN_URL_SCHEME')
  return response
}

function requireOurs(scheme: string): void {
  if (scheme !== SCHEME) throw new Error(`This runtime serves ${SCHEME}: alone, not ${scheme}:`)
}

async function answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
  const address = `http://${incoming.headers.host ?? ''}`
  const site = incoming.headers['sec-fetch-site']
  // Anything on this computer can connect, and so can pages of other sites.
  if (!PAGE_ADDRESS.test(address) || site === undefined || site === 'cross-site') {
    outgoing.writeHead(403).end()
    return
  }
  const hasBody = incoming.method !== 'GET' && incoming.method !== 'HEAD'
  const response = await askHandler(
    new Request(toHost(address + (incoming.url ?? '/')), {
      method: incoming.method,
      headers: requestHeaders(incoming),
      ...(hasBody && { body: receiveBody(incoming, outgoing), duplex: 'half' }),
    }),
  )
  outgoing.writeHead(response.status, response.statusText, responseHeaders(response.headers))
  if (!response.body) {
    outgoing.end()
    return
  }
  // A video that has not been asked for further must not fill the memory.
  await pipeline(Readable.fromWeb(response.body as never), new Pause(), outgoing)
}

function receiveBody(
  incoming: IncomingMessage,
  outgoing: ServerResponse,
): ReadableStream<Uint8Array> {
  // A stream of its own: a handler that stops reading must not close the connection of its answer.
  const upload = incoming.pipe(new PassThrough())
  incoming.once('error', (error) => upload.destroy(error))
  // The browser wants to send the rest even when the answer is there.
  outgoing.once('finish', () => incoming.unpipe(upload).resume())
  return toWebStream(upload)
}

/** A body that is always ready would otherwise let nothing else happen until it has been sent. */
class Pause extends Transform {
  override _transform(piece: unknown, _encoding: string, done: TransformCallback): void {
    setImmediate(done, null, piece)
  }
}

/** What only belongs to the connection, or is unknown where a scheme has no network behind it. */
const NOT_FOR_HANDLER = new Set(['host', 'connection', 'cookie', 'accept-encoding'])
const NOT_FOR_PAGE = new Set([
  'connection',
  'transfer-encoding',
  'content-encoding',
  'set-cookie',
  'cache-control',
])

function requestHeaders({ headers }: IncomingMessage): [string, string][] {
  return Object.entries(headers)
    .filter(([name]) => !NOT_FOR_HANDLER.has(name))
    .map(([name, value]) => [name, toHost(String(value))])
}

function responseHeaders(headers: Headers): string[] {
  const kept = [...headers]
    .filter(([name]) => !NOT_FOR_PAGE.has(name))
    .flatMap(([name, value]) => [name, name === 'location' ? toPage(value) : value])
  // The browser keeps nothing of a scheme in its cache, and names none of its pages to other sites.
  return [...kept, 'cache-control', 'no-store', 'referrer-policy', 'no-referrer']
}
