import { spawn, type ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

export type Commands = ProtocolMapping.Commands
export type Events = ProtocolMapping.Events

/** One conversation with the browser itself or with one of its pages, frames or workers. */
export interface ProtocolSession {
  /** Undefined for the browser's own session. */
  readonly id: string | undefined
  send<M extends keyof Commands>(
    method: M,
    params?: Commands[M]['paramsType'][0],
  ): Promise<Commands[M]['returnType']>
  /** Returns the function that stops listening. */
  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): () => void
  /** Every event of this session, as the host's debugger wants them. */
  onAny(listener: (method: string, params: unknown) => void): () => void
}

export interface BrowserOptions {
  program: string
  /** The folder that keeps the default session's cookies and storage. */
  profile: string
  switches: readonly string[]
  environment?: NodeJS.ProcessEnv
}

/** A command that the browser refused, with the protocol's own words. */
export class ProtocolError extends Error {
  readonly method: string
  readonly code: number

  constructor(method: string, code: number, message: string) {
    super(`${method}: ${message}`)
    this.method = method
    this.code = code
  }
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { code: number; message: string }
}

interface PendingCall {
  method: string
  sessionId: string | undefined
  resolve: (value: never) => void
  reject: (error: Error) => void
}

const ANY_EVENT = '*'

/**
 * A Chromium of our own, spoken to over a pair of pipes. The pipes matter: however this process
 * ends, they close with it, and the browser and all its children end too.
 */
export class Browser {
  readonly root: ProtocolSession
  /** Settles when the browser has gone, however it went. */
  readonly exited: Promise<void>

  private readonly options: BrowserOptions
  private readonly child: ChildProcess
  private readonly input: Writable
  private readonly calls = new Map<number, PendingCall>()
  private readonly listeners = new Map<string | undefined, EventEmitter>()
  private lastId = 0
  private gone = false

  constructor(options: BrowserOptions) {
    this.options = options
    const { program, profile, switches, environment } = options
    // A killed browser leaves its socket folder behind, so it gets a folder that we remove.
    const scratch = mkdtempSync(join(tmpdir(), 'vyr-browser-'))
    this.child = spawn(
      program,
      ['--remote-debugging-pipe', `--user-data-dir=${profile}`, ...switches],
      {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
        // Ctrl+C then reaches only this process, which lets the browser write its cookies first.
        detached: true,
        env: { ...process.env, ...environment, TMPDIR: scratch },
      },
    )
    this.input = this.child.stdio[3] as Writable
    this.input.on('error', () => {}) // the exit says the same
    this.readMessages(this.child.stdio[4] as Readable)
    this.exited = new Promise((resolve) => {
      const finish = (reason: string): void => {
        this.gone = true
        for (const { method, reject } of this.calls.values()) {
          reject(new ProtocolError(method, 0, reason))
        }
        this.calls.clear()
        rmSync(scratch, { recursive: true, force: true, maxRetries: 3 })
        resolve()
      }
      this.child.once('error', (error) => finish(error.message))
      this.child.once('exit', (code) => finish(`the browser has ended (${code})`))
    })
    this.root = this.session(undefined)
  }

  session(id: string | undefined): ProtocolSession {
    return {
      id,
      send: (method, params) => this.send(method, params, id),
      on: (event, listener) => this.listen(id, event, listener),
      onAny: (listener) => this.listen(id, ANY_EVENT, listener),
    }
  }

  /** A second start on the profile hands its wishes to this browser and ends. */
  startAgain(wishes: readonly string[]): void {
    const { program, profile, switches } = this.options
    const all = [`--user-data-dir=${profile}`, ...switches, ...wishes]
    // With this switch the running browser would open nothing either.
    const opening = all.filter((option) => option !== '--no-startup-window')
    const second = spawn(program, opening, { stdio: 'ignore' }).on('error', () => {})
    // Should it not find this browser, it must not live on as one of its own.
    void this.exited.then(() => second.kill())
  }

  /** Lets the browser write its cookies; ended by a signal it would lose the last half minute. */
  async close(): Promise<void> {
    if (!this.gone) await this.root.send('Browser.close').catch(() => {})
    await this.exited
  }

  private send<M extends keyof Commands>(
    method: M,
    params: Commands[M]['paramsType'][0],
    sessionId: string | undefined,
  ): Promise<Commands[M]['returnType']> {
    return new Promise((resolve, reject) => {
      if (this.gone) {
        reject(new ProtocolError(method, 0, 'the browser has ended'))
        return
      }
      const id = ++this.lastId
      this.calls.set(id, { method, sessionId, resolve, reject })
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  private listen(
    sessionId: string | undefined,
    event: string,
    listener: (...values: never[]) => void,
  ): () => void {
    let emitter = this.listeners.get(sessionId)
    if (!emitter) {
      emitter = new EventEmitter().setMaxListeners(0)
      this.listeners.set(sessionId, emitter)
    }
    const called = listener as (...values: unknown[]) => void
    emitter.on(event, called)
    return () => emitter.off(event, called)
  }

  private readMessages(output: Readable): void {
    let parts: Buffer[] = []
    output.on('error', () => {})
    output.on('data', (data: Buffer) => {
      let start = 0
      for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
        parts.push(data.subarray(start, end))
        const text = readText(parts)
        parts = []
        start = end + 1
        try {
          this.receive(JSON.parse(text) as Message)
        } catch (error) {
          // A listener's fault is its owner's matter; the messages behind this one must still come.
          process.nextTick(() => {
            throw error
          })
        }
      }
      if (start < data.length) parts.push(data.subarray(start))
    })
  }

  private receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id !== undefined) {
      const call = this.calls.get(id)
      this.calls.delete(id)
      if (error) call?.reject(new ProtocolError(call.method, error.code, error.message))
      else call?.resolve(result as never)
      return
    }
    if (method === undefined) return
    const emitter = this.listeners.get(sessionId)
    emitter?.emit(method, params)
    emitter?.emit(ANY_EVENT, method, params)
    if (method === 'Target.detachedFromTarget')
      this.forget((params as { sessionId: string }).sessionId)
  }

  /** The browser never answers a session that ended, so its callers are told here. */
  private forget(sessionId: string): void {
    for (const [id, call] of this.calls) {
      if (call.sessionId !== sessionId) continue
      this.calls.delete(id)
      call.reject(new ProtocolError(call.method, 0, 'the page has gone'))
    }
    this.listeners.delete(sessionId)
  }
}

const UPLOAD_BYTES = 500_000
const EDGE_BYTES = 50_000

/**
 * The text of one message. When the browser stops a large upload it tells the body twice, as bytes
 * and as text several times their size; both are left out, since reading them holds this process.
 */
function readText(parts: readonly Buffer[]): string {
  const length = parts.reduce((sum, part) => sum + part.length, 0)
  if (length > UPLOAD_BYTES) {
    const head = Buffer.concat(parts, EDGE_BYTES).toString('utf8')
    const start = head.indexOf(',"postData":"')
    if (start > 0 && head.startsWith('{"method":"Fetch.requestPaused"')) {
      let first = parts.length
      for (let size = 0; size < EDGE_BYTES; size += parts[first]!.length) first--
      const tail = Buffer.concat(parts.slice(first)).toString('utf8')
      // Quotation marks inside of the body have a backslash before them.
      const end = tail.lastIndexOf('"}],"initialPriority":')
      if (end > 0) return head.slice(0, start) + tail.slice(end + '"}]'.length)
    }
  }
  return Buffer.concat(parts, length).toString('utf8')
}
