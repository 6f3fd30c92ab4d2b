import type { WebSocket } from 'ws'
import { after } from '../core/timers.ts'
import { connectionFailure, type ConnectionReason } from './connection-failure.ts'
import { MAX_COUNT, type ControlHealth } from './connection-info.ts'
import type { ControlCommand, MonitorCommands } from './control-command.ts'
import { ControlConnection, type ControlConnectionEvents } from './control-connection.ts'

const MAX_DELAY_MS = 60_000
/** A minute is reached after this many doublings of a second. */
const MAX_DOUBLINGS = 6

export interface ControlBindingOptions {
  ownerId: string
  token: string
  capabilities: readonly string[]
  monitorCommands: MonitorCommands
  perform: (command: ControlCommand, signal: AbortSignal, sessionSignal: AbortSignal) => unknown
  onFailure: (reason: ConnectionReason, closeCode?: number) => void
  openSocket: () => WebSocket
  clock: () => number
  random: () => number
  reconnectBaseMs: number
}

/** Keeps one window connected for one login: connects at once, and again whenever the line breaks. */
export class ControlBinding implements ControlConnectionEvents {
  readonly ownerId: string
  readonly token: string

  private readonly options: ControlBindingOptions
  private readonly ending = new AbortController()
  private connection: ControlConnection | undefined
  private stopRetry: (() => void) | undefined
  private current: ControlHealth = { state: 'connecting', attempt: 0, failureCount: 0 }

  constructor(options: ControlBindingOptions) {
    this.ownerId = options.ownerId
    this.token = options.token
    this.options = options
    this.connect()
  }

  get health(): ControlHealth {
    return { ...this.current }
  }

  end(): void {
    this.ending.abort()
    this.stopRetry?.()
    this.connection?.end()
  }

  opened(): void {
    this.update({ state: 'authenticating' })
  }

  ready(): void {
    const now = this.time()
    const { attempt, lastAttemptAt } = this.current
    // Written anew, so that nothing of earlier failures stays.
    this.current = {
      state: 'connected',
      attempt,
      failureCount: 0,
      lastAttemptAt,
      lastConnectedAt: now,
      lastMessageAt: now,
    }
  }

  pinged(): void {
    this.update({ lastMessageAt: this.time() })
  }

  failed(reason: ConnectionReason, closeCode?: number): void {
    const { state } = this.current
    this.update({
      reason,
      lastFailureAt: this.time(),
      ...(state !== 'retrying' && state !== 'stopped' && { failurePhase: state }),
      ...(closeCode !== undefined && { closeCode }),
    })
    this.options.onFailure(reason, closeCode)
  }

  closed(final: boolean): void {
    if (final) this.update({ state: 'stopped', failureCount: this.nextFailureCount() })
    else this.retryLater()
  }

  private connect(): void {
    const { token, capabilities, monitorCommands, perform, openSocket, clock } = this.options
    this.update({
      state: 'connecting',
      attempt: Math.min(this.current.attempt + 1, MAX_COUNT),
      lastAttemptAt: this.time(),
      retryAt: undefined,
    })
    try {
      this.connection = new ControlConnection({
        socket: openSocket(),
        token,
        capabilities,
        monitorCommands,
        perform: (command, signal) => perform(command, signal, this.ending.signal),
        events: this,
        clock,
      })
    } catch (error) {
      this.failed(connectionFailure(error))
      this.retryLater()
    }
  }

  private retryLater(): void {
    const { clock, random, reconnectBaseMs } = this.options
    const doubled = reconnectBaseMs * 2 ** Math.min(this.current.failureCount, MAX_DOUBLINGS)
    // Clients that lost the service together must not come back together.
    const delayMs = Math.min(doubled, MAX_DELAY_MS) * (0.8 + random() * 0.4)
    this.update({
      state: 'retrying',
      failureCount: this.nextFailureCount(),
      retryAt: new Date(clock() + delayMs).toISOString(),
    })
    this.stopRetry = after(delayMs, () => this.connect())
  }

  private nextFailureCount(): number {
    return Math.min(this.current.failureCount + 1, MAX_COUNT)
  }

  private update(changes: Partial<ControlHealth>): void {
    this.current = { ...this.current, ...changes }
  }

  private time(): string {
    return new Date(this.options.clock()).toISOString()
  }
}
