import { WebSocket } from 'ws'
import { isUuid4 } from '#bridge/identifiers.ts'
import { hasOnlyKeys, isRecord } from '#bridge/shapes.ts'
import { after, every } from '../core/timers.ts'
import { connectionFailure, type ConnectionReason } from './connection-failure.ts'
import { ControlCommandRunner } from './control-command-runner.ts'
import {
  parseControlCommand,
  type ControlCommand,
  type MonitorCommands,
} from './control-command.ts'

const WATCH_MS = 1_000
const HANDSHAKE_MS = 12_000
const SILENCE_MS = 75_000
const MESSAGE_LIMIT = 16_384
const SEND_BUFFER_BYTES = 65_536
/** A service that is gone doesn't answer the end of a connection either. */
const CLOSING_MS = 2_000

const TOO_LONG = 'WS_ERR_UNSUPPORTED_MESSAGE_LENGTH'

const CLOSE = {
  ended: 1000,
  /** Never sent: it stands for an end without a word. */
  unanswered: 1006,
  rejected: 1008,
  fault: 1011,
  timeout: 4000,
  replaced: 4001,
}

/** What a connection tells its window's binding, until it is ended from there. */
export interface ControlConnectionEvents {
  opened(): void
  ready(): void
  pinged(): void
  failed(reason: ConnectionReason, closeCode?: number): void
  /** The last event. After a final end another attempt would end the same way. */
  closed(final: boolean): void
}

export interface ControlConnectionOptions {
  socket: WebSocket
  token: string
  /** The kinds of commands that can be carried out here. */
  capabilities: readonly string[]
  monitorCommands: MonitorCommands
  perform: (command: ControlCommand, signal: AbortSignal) => unknown
  events: ControlConnectionEvents
  clock: () => number
}

/** One connection to the service: signs in, watches over the line and hands commands on. */
export class ControlConnection {
  private readonly options: ControlConnectionOptions
  private readonly over = new AbortController()
  private readonly runner: ControlCommandRunner
  private readonly stopWatch: () => void
  private lastSign: number
  /** The service's clock minus this computer's; known once the service is ready. */
  private clockOffset: number | undefined
  private reason: ConnectionReason | undefined
  /** With which code this side ended the connection. */
  private closing: number | undefined

  constructor(options: ControlConnectionOptions) {
    const { socket, perform, clock } = options
    this.options = options
    this.runner = new ControlCommandRunner({
      perform,
      acknowledge: (message) => this.send(message),
      signal: this.over.signal,
      serviceTime: () => clock() + (this.clockOffset ?? 0),
    })
    this.lastSign = clock()
    this.stopWatch = every(WATCH_MS, () => this.watch())
    socket.on('open', () => this.authenticate())
    socket.on('message', (data, isBinary) => {
      if (this.closing !== undefined) return
      try {
        this.receive(isBinary ? undefined : parseMessage((data as Buffer).toString()))
      } catch {
        this.close(CLOSE.fault)
      }
    })
    socket.on('error', (error) => {
      // A socket that is closed before it opened calls that an error.
      if (this.closing !== undefined) return
      // A message that is too long even to be taken in breaks the protocol like any other.
      if ((error as NodeJS.ErrnoException).code === TOO_LONG) this.refuse()
      else this.fail(connectionFailure(error))
    })
    socket.on('close', (code) => this.closed(code))
  }

  /** Ends the connection and what runs for it; no event follows. */
  end(): void {
    this.over.abort()
    this.close(CLOSE.ended)
  }

  private watch(): void {
    const connected = this.clockOffset !== undefined
    if (this.options.clock() - this.lastSign <= (connected ? SILENCE_MS : HANDSHAKE_MS)) return
    this.fail(connected ? 'heartbeat-timeout' : 'handshake-timeout')
    this.close(CLOSE.timeout, 'timeout')
  }

  private fail(reason: ConnectionReason): void {
    this.reason = reason
    this.options.events.failed(reason)
  }

  private refuse(): void {
    this.reason = 'protocol-invalid'
    this.close(CLOSE.rejected)
  }

  private close(code: number, reason?: string): void {
    const { socket } = this.options
    this.stopWatch()
    this.closing ??= code
    socket.close(code, reason)
    after(CLOSING_MS, () => socket.terminate())
  }

  private closed(received: number): void {
    this.stopWatch()
    if (this.over.signal.aborted) return
    this.over.abort()
    const { events } = this.options
    // This side's refusal stands, whatever the service makes of it.
    const ownWord = received === CLOSE.unanswered || this.closing === CLOSE.rejected
    const code = ownWord ? (this.closing ?? received) : received
    const rejected = code === CLOSE.rejected
    const reason = this.reason ?? (rejected ? 'session-rejected' : 'network-error')
    events.failed(code === CLOSE.replaced ? 'connection-replaced' : reason, code)
    events.closed(rejected || code === CLOSE.replaced)
  }

  private authenticate(): void {
    const { token, capabilities, events, clock } = this.options
    this.lastSign = clock()
    events.opened()
    this.send({ type: 'authenticate', token, capabilities })
  }

  private receive(message: Record<string, unknown> | undefined): void {
    const { events, clock, monitorCommands } = this.options
    if (!message || (this.clockOffset === undefined && !isReady(message))) {
      this.refuse()
      return
    }
    if (this.clockOffset === undefined) {
      this.lastSign = clock()
      this.clockOffset = Number(message.serverTime) - this.lastSign
      events.ready()
    } else if (isPing(message)) {
      this.lastSign = clock()
      events.pinged()
      this.send({ type: 'pong', nonce: message.nonce })
    } else {
      const command = parseControlCommand(message, monitorCommands)
      if (command) this.runner.take(command)
    }
  }

  private send(message: object): void {
    const { socket } = this.options
    if (socket.readyState !== WebSocket.OPEN || socket.bufferedAmount > SEND_BUFFER_BYTES) return
    socket.send(JSON.stringify(message))
  }
}

function parseMessage(text: string): Record<string, unknown> | undefined {
  if (text.length > MESSAGE_LIMIT) return undefined
  try {
    const message: unknown = JSON.parse(text)
    return isRecord(message) ? message : undefined
  } catch {
    return undefined
  }
}

function isReady({ type, protocol, serverTime }: Record<string, unknown>): boolean {
  return type === 'ready' && protocol === 1 && Number.isSafeInteger(serverTime)
}

function isPing(message: Record<string, unknown>): boolean {
  return (
    message.type === 'ping' && isUuid4(message.nonce) && hasOnlyKeys(message, ['type', 'nonce'])
  )
}
