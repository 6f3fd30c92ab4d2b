import { after } from '../core/timers.ts'
import type { ConnectionDiagnostic } from './connection-diagnostic.ts'
import {
  MAX_COUNT,
  type ClientInfo,
  type ControlHealth,
  type HeartbeatHealth,
} from './connection-info.ts'
import type { HeartbeatOutcome, HeartbeatPayload, HeartbeatSender } from './heartbeat-sender.ts'

const FIRST_RETRY_MS = 5_000
const MAX_RETRY_MS = 300_000

/** How the rest of the host does, for one login. Any of them may have nothing to say. */
export interface HeartbeatReaders {
  control: () => ControlHealth | undefined
  diagnostics: () => unknown
  publishing: () => unknown
  monitoring: () => unknown
  monitorControl: () => unknown
  queue: () => unknown
  update: () => unknown
}

export interface HeartbeatBindingOptions {
  ownerId: string
  token: string
  clientInfo: ClientInfo
  readers: HeartbeatReaders
  sender: HeartbeatSender
  report: (code: ConnectionDiagnostic['code'], details?: ConnectionDiagnostic['details']) => void
  clock: () => number
  intervalMs: number
  healthTimeoutMs: number
}

/** The heartbeat of one window under one login; never more than one at a time. */
export class HeartbeatBinding {
  readonly ownerId: string
  readonly token: string
  /** The earliest time of the next heartbeat. */
  nextAt = 0

  private readonly options: HeartbeatBindingOptions
  private readonly ending = new AbortController()
  private current: HeartbeatHealth = { state: 'pending', attempt: 0, failureCount: 0 }
  private sending: Promise<boolean> | undefined
  /** Follows the one that is being sent, for those who asked since that began. */
  private next: Promise<boolean> | undefined

  constructor(options: HeartbeatBindingOptions) {
    this.ownerId = options.ownerId
    this.token = options.token
    this.options = options
  }

  get health(): HeartbeatHealth {
    return { ...this.current }
  }

  /** Sends a heartbeat if one is due, or waits for the one under way. */
  async sendDue(): Promise<void> {
    if (this.sending) await this.sending
    else if (this.options.clock() >= this.nextAt) await this.send()
  }

  /** Sends a heartbeat at once. True when the service has recorded it. */
  sendNow(): Promise<boolean> {
    if (!this.sending && !this.next) return this.send()
    // The one under way may have read its state before the change that is to be told. One more serves
    // all who ask meanwhile: behind a slow service their heartbeats would only pile up.
    this.next ??= this.sending!.then(() => {
      this.next = undefined
      return !this.ending.signal.aborted && this.send()
    })
    return this.next
  }

  end(): void {
    this.ending.abort()
  }

  private send(): Promise<boolean> {
    this.sending = this.beat().finally(() => (this.sending = undefined))
    return this.sending
  }

  private async beat(): Promise<boolean> {
    const { sender, token } = this.options
    const { signal } = this.ending
    this.update({
      attempt: Math.min(this.current.attempt + 1, MAX_COUNT),
      lastAttemptAt: this.time(),
      retryAt: undefined,
    })
    const payload = await this.payload()
    if (signal.aborted) return false
    const outcome = await sender.send(token, payload, signal)
    if (signal.aborted) return false
    this.settle(outcome)
    return outcome.state === 'ok'
  }

  private async payload(): Promise<HeartbeatPayload> {
    const { clientInfo, readers } = this.options
    const { appVersion, buildRevision, packaged, electronVersion, platform, arch } = clientInfo
    const [diagnostics, publishing, monitoring, monitorControl, queue, update] = await Promise.all([
      this.read(readers.diagnostics),
      this.read(readers.publishing),
      this.read(readers.monitoring),
      this.read(readers.monitorControl),
      this.read(readers.queue),
      this.read(readers.update),
    ])
    return {
      clientInfo: { appVersion, buildRevision, packaged, electronVersion, platform, arch },
      connection: { heartbeat: this.health, control: readers.control() },
      diagnostics,
      publishing,
      monitoring,
      monitorControl,
      queue,
      update,
    }
  }

  /** A reader that fails or is slow costs the heartbeat its part and nothing more. */
  private async read(reader: () => unknown): Promise<unknown> {
    const { healthTimeoutMs, report } = this.options
    let stopTimer = (): void => {}
    const tooSlow = new Promise((_, reject) => {
      stopTimer = after(healthTimeoutMs, () => reject(new Error('the reader is too slow')))
    })
    try {
      return (await Promise.race([Promise.resolve().then(reader), tooSlow])) ?? undefined
    } catch {
      if (!this.ending.signal.aborted) {
        report('HEARTBEAT_HEALTH_READ_FAILED', { connectionReason: 'health-read-failed' })
      }
      return undefined
    } finally {
      stopTimer()
    }
  }

  private settle(outcome: HeartbeatOutcome): void {
    const { clock, intervalMs, report } = this.options
    const { attempt, failureCount, lastAttemptAt } = this.current
    if (outcome.state === 'failed') {
      const { reason, httpStatus } = outcome
      const delayMs = Math.min(FIRST_RETRY_MS * 2 ** failureCount, MAX_RETRY_MS)
      this.nextAt = clock() + delayMs
      this.update({
        state: 'retrying',
        failureCount: Math.min(failureCount + 1, MAX_COUNT),
        reason,
        failurePhase: reason === 'invalid-ack' ? 'ack' : 'request',
        lastFailureAt: this.time(),
        retryAt: new Date(this.nextAt).toISOString(),
        httpStatus,
      })
      report('HEARTBEAT_FAILED', { connectionReason: reason, httpStatus })
      return
    }
    this.nextAt = clock() + intervalMs
    if (failureCount > 0) report('HEARTBEAT_RECOVERED')
    if (outcome.state === 'ok') {
      const lastSuccessAt = this.time()
      this.current = { state: 'ok', attempt, failureCount: 0, lastAttemptAt, lastSuccessAt }
    } else {
      this.update({ state: 'unregistered', failureCount: 0, reason: 'device-unregistered' })
      report('HEARTBEAT_UNREGISTERED', { connectionReason: 'device-unregistered' })
    }
  }

  private update(changes: Partial<HeartbeatHealth>): void {
    this.current = { ...this.current, ...changes }
  }

  private time(): string {
    return new Date(this.options.clock()).toISOString()
  }
}
