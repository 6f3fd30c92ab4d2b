/*
 * Sends requests of the host and tells it of the outcome through events. Writing collects the
 * body, or starts the request at once when it is chunked; otherwise ending starts it. A loop then
 * performs one exchange at a time until neither a redirect nor a login calls for another, and the
 * last answer goes to the host as a stream. Success, failure and abort all pass through
 * `conclude`, which acts only once, guarded by `over`.
 */
import { PassThrough, Writable } from 'node:stream'
import type * as Electron from 'electron'
import { groupHeaders, lowerCased } from './headers.ts'
import { exchange, type Reply, type RequestingSession } from './net-exchange.ts'
import { IncomingMessageStandIn } from './net-response.ts'
import { readChallenge, redirectedStep, type Step } from './net-steps.ts'
import { netError, toNetError } from './net-transport.ts'
import { describeReply, nextRequestId } from '../session/web-request-details.ts'
import type { RequestDetails } from '../session/web-request.ts'

type Options = Electron.ClientRequestConstructorOptions

const MAX_REDIRECTS = 20

/**
 * A request of the host itself. What is written is collected and sent at the end, unless
 * `chunkedEncoding` has it sent as it comes.
 */
export class ClientRequestStandIn extends Writable implements ClientRequestInterface {
  private readonly options: Options
  private readonly session: RequestingSession
  private readonly controller = new AbortController()
  /**
   * One id for all steps, so that listeners can tell a redirected request from a new one.
   */
  private readonly id = nextRequestId()
  private body: Buffer | undefined
  /**
   * The request as it is asked now. Redirects and logins replace it, so `details` and the cookie
   * rule go by the current address.
   */
  private step: Step
  private chunked = false
  private upload: PassThrough | undefined
  /**
   * Set by the first write or by the end; from then on headers and chunking are fixed.
   */
  private sent = false
  private over = false
  private response: IncomingMessageStandIn | undefined
  /** What the host decides about a redirect; undefined while it is not being told of one. */
  private following: boolean | undefined

  constructor(given: Options | string, session: RequestingSession) {
    // It closes when all of it is written, yet lives on until its answer ends.
    super({ autoDestroy: false, emitClose: false })
    this.once('finish', () => this.emit('close'))
    this.options = typeof given === 'string' ? { url: given } : given
    this.session = session
    this.step = {
      url: addressOf(this.options),
      method: (this.options.method ?? 'GET').toUpperCase(),
      headers: new Headers(),
      body: undefined,
    }
    for (const [name, value] of Object.entries(this.options.headers ?? {})) {
      this.setHeader(name, [value].flat().join(', '))
    }
  }

  get chunkedEncoding(): boolean {
    return this.chunked
  }

  set chunkedEncoding(chunked: boolean) {
    this.requireUnsent()
    this.chunked = chunked
  }

  getHeader(name: string): string {
    return this.step.headers.get(name) ?? ''
  }

  setHeader(name: string, value: string): void {
    this.requireUnsent()
    this.step.headers.set(name, value)
  }

  removeHeader(name: string): void {
    this.requireUnsent()
    this.step.headers.delete(name)
  }

  followRedirect(): void {
    if (this.following === undefined) throw new Error('There is no redirect to follow now')
    this.following = true
  }

  abort(): void {
    if (this.over) return
    this.response?.emit('aborted')
    this.response?.destroy()
    // Concluded in the same turn, before the answer's `close` can arrive and count as success.
    this.conclude(netError('ERR_ABORTED'), 'abort')
  }

  override _write(chunk: Buffer, _encoding: string, written: (error?: Error | null) => void): void {
    this.sent = true
    if (!this.chunked) {
      // As in Electron, every piece copies all before it: many pieces take quadratic time.
      this.body = this.body ? Buffer.concat([this.body, chunk]) : chunk
      written()
      return
    }
    if (!this.upload) {
      this.upload = new PassThrough()
      void this.run(this.upload)
    }
    // The pass-through stream holds the callback back while its buffer is full, which slows down a
    // host that writes faster than its data is taken.
    this.upload.write(chunk, written)
  }

  override _final(written: () => void): void {
    this.sent = true
    // An upload under way only needs its end. Otherwise the request starts here, with the
    // collected body or, if nothing was written, with none.
    if (this.upload) this.upload.end()
    else void this.run(this.body && [this.body])
    written()
  }

  private requireUnsent(): void {
    if (this.sent) throw new Error('The request has been sent already')
  }

  private async run(body: Step['body']): Promise<void> {
    try {
      // Checked inside the `try`, so that a forbidden header comes out as an `error` event and not
      // as a rejection that nobody handles.
      requireSafe(this.step.headers)
      let next: Step | undefined = { ...this.step, body }
      for (let redirects = 0; next; redirects++) {
        // Logins count as well as redirects: after the first request 20 more may follow, and the
        // 21st fails.
        if (redirects > MAX_REDIRECTS) throw netError('ERR_TOO_MANY_REDIRECTS')
        this.step = next
        next = await this.take()
      }
    } catch (error) {
      const reason = toNetError(error)
      this.response?.destroy(reason)
      this.conclude(reason, 'error')
    }
  }

  /** Asks once. Returns what has to be asked next when that brought no answer for the host yet. */
  private async take(): Promise<Step | undefined> {
    const signal = AbortSignal.any([this.controller.signal, this.session.connections()])
    const reply = await exchange(this.session, this.step, this.details(), this.hasCookies(), signal)
    // A redirect is looked at first, so a login is asked for only when there is none. An answer
    // that leads to another request is thrown away unread.
    const next = this.redirect(reply) ?? (await this.login(reply))
    if (next) reply.message?.destroy()
    else if (!this.over) this.answer(reply)
    return next
  }

  private hasCookies(): boolean {
    const { credentials, useSessionCookies = false, origin } = this.options
    // The origin that the host gave is compared with the current address, so a redirect to another
    // origin goes without the session's cookies.
    if (credentials === 'same-origin') return origin === this.step.url.origin
    return credentials ? credentials === 'include' : useSessionCookies
  }

  private details(): RequestDetails {
    const { url, method } = this.step
    return {
      id: this.id,
      url: url.href,
      method,
      resourceType: 'xhr',
      referrer: '',
      timestamp: Date.now(),
    }
  }

  /** The next request when this one is redirected and the host lets it. */
  private redirect(reply: Reply): Step | undefined {
    const next = redirectedStep(this.step, reply)
    if (!next) return undefined
    const { redirect = 'follow' } = this.options
    if (redirect === 'error') throw new Error('The request must not be redirected')
    this.session.webRequest.tell('onBeforeRedirect', {
      ...this.details(),
      ...describeReply(reply),
      redirectURL: next.url.href,
      fromCache: false,
    })
    // `followRedirect` works only while this holds a value, which is during the event. With
    // `manual` it starts as false, so a listener must call that method before it returns, or the
    // request fails.
    this.following = redirect === 'follow'
    const headers = groupHeaders(lowerCased(reply.headers))
    this.emit('redirect', reply.statusCode, next.method, next.url.href, headers)
    const { following } = this
    this.following = undefined
    if (!following) throw new Error('Redirect was cancelled')
    return next
  }

  /** The same request with the host's credentials when the server wants some. */
  private async login(reply: Reply): Promise<Step | undefined> {
    const challenge = readChallenge(this.step, reply)
    if (!challenge || this.options.credentials === 'omit') return undefined
    const credentials = await new Promise<string | undefined>((resolve) => {
      const answer = (name?: string, password = ''): void =>
        resolve(name === undefined ? undefined : `${name}:${password}`)
      // `emit` returns false when nobody listens. The login is then given up, and the host gets
      // the server's answer as it is.
      if (!this.emit('login', challenge, answer)) answer()
    })
    if (credentials === undefined) return undefined
    const headers = new Headers(this.step.headers)
    headers.set('authorization', `Basic ${Buffer.from(credentials).toString('base64')}`)
    return { ...this.step, headers }
  }

  private answer(reply: Reply): void {
    const told = { ...this.details(), ...describeReply(reply), fromCache: false }
    this.session.webRequest.tell('onResponseStarted', told)
    const response = new IncomingMessageStandIn(reply, this.step.method)
    this.response = response
    response.once('error', (error) => this.conclude(error, 'error'))
    // An error is emitted before the close and concludes first, so a close that finds the request
    // still open counts as completion.
    response.once('close', () => {
      if (this.over) return
      this.session.webRequest.tell('onCompleted', { ...told, error: 'net::OK' })
      this.conclude()
    })
    // Apart, so that a fault of the host's listener is not taken for one of the request.
    process.nextTick(() => this.emit('response', response) || response.resume())
  }

  /** Ends the request, once, and tells how. */
  private conclude(error?: Error, event?: 'error' | 'abort'): void {
    if (this.over) return
    this.over = true
    // Aborting what has ended by itself would make every request dearer by a third.
    const isFinished = !error && !this.step.body && this.response?.readableEnded
    // A request with a body is aborted even after success, as its upload may still be running.
    if (!isFinished) this.controller.abort()
    this.upload?.destroy()
    if (error) {
      const details = { ...this.details(), fromCache: false, error: error.message }
      this.session.webRequest.tell('onErrorOccurred', details)
    }
    // Told on the next tick, so that a host that calls `abort` gets the event only after its call
    // has returned.
    if (event) process.nextTick(() => this.emit(event, ...(event === 'error' ? [error] : [])))
  }
}

/** `write` and `end` are the stream's. */
type ClientRequestInterface = Pick<
  Electron.ClientRequest,
  'abort' | 'chunkedEncoding' | 'followRedirect' | 'getHeader' | 'removeHeader' | 'setHeader'
>

/**
 * `url` wins over the parts, and `host` over `hostname` and `port`. `{ port: 81, path: '/a' }`
 * means port 81 of localhost with the path `/a`, over http.
 */
function addressOf({ url, protocol = 'http:', host, hostname, port, path = '/' }: Options): URL {
  const address = new URL(
    url ?? `${protocol}//${host ?? `${hostname ?? 'localhost'}${port ? `:${port}` : ''}`}${path}`,
  )
  if (!/^https?:$/u.test(address.protocol)) {
    throw new Error('Requests are only possible to http: and https: addresses')
  }
  return address
}

const RESERVED_HEADERS = [
  'content-length',
  'cookie2',
  'host',
  'keep-alive',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
]

/** The network sets these itself, and refuses requests that bring their own. */
function requireSafe(headers: Headers): void {
  if (
    RESERVED_HEADERS.some((name) => headers.has(name)) ||
    headers.get('connection')?.toLowerCase() === 'upgrade'
  ) {
    throw netError('ERR_INVALID_ARGUMENT')
  }
  // A request that claims to fetch a document must also claim to navigate.
  if (
    headers.get('sec-fetch-dest') === 'document' &&
    headers.get('sec-fetch-mode') !== 'navigate'
  ) {
    throw netError('ERR_INVALID_ARGUMENT')
  }
}
