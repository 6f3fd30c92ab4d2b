/*
 * Keeps one HeartbeatBinding for each window and drives them all from a single timer. Binding a
 * login wakes the timer; a pass then sends what is due, waits for all of it and sets the timer for
 * the earliest next time. The bindings decide when they are due and hold the health, while one
 * shared sender talks to the service. A request for a single window goes straight to its binding,
 * past the timer.
 */
import type { HttpFetch } from '../core/http.ts'
import { after } from '../core/timers.ts'
import { reportConnection, type ConnectionDiagnosticSink } from './connection-diagnostic.ts'
import type { ClientInfo, ControlHealth, HeartbeatHealth, LinkedLogin } from './connection-info.ts'
import { HeartbeatBinding } from './heartbeat-binding.ts'
import { HeartbeatSender } from './heartbeat-sender.ts'

/**
 * A window bound during a pass has a next time of 0, long past. This floor turns such a negative
 * delay into one second, so passes can't follow each other without a pause.
 */
const MIN_WAKE_MS = 1_000

export interface DesktopPresenceOptions {
  apiBase: string
  clientInfo: ClientInfo
  fetch: HttpFetch
  onDiagnostic: ConnectionDiagnosticSink
  /** How the rest of the host does. Any of these may have nothing to say, or take its time. */
  control: (windowId: number, token: string) => ControlHealth | undefined
  diagnostics: (windowId: number) => unknown
  publishing: () => unknown
  monitoring: () => unknown
  monitorControl: (windowId: number, ownerId: string) => unknown
  queue: (windowId: number, ownerId: string) => unknown
  update: (ownerId: string) => unknown
  clock?: () => number
  intervalMs?: number
  healthTimeoutMs?: number
  /** When off, heartbeats only go out on request. */
  schedule?: boolean
}

/** Tells the service once a minute how each signed-in window and the rest of the host do. */
export class DesktopPresence {
  private readonly options: DesktopPresenceOptions
  private readonly clock: () => number
  private readonly sender: HeartbeatSender
  private readonly bindings = new Map<number, HeartbeatBinding>()
  private stopTimer: (() => void) | undefined
  private passing = false
  private disposed = false

  constructor(options: DesktopPresenceOptions) {
    const { apiBase, fetch, clock = Date.now } = options
    this.options = options
    this.clock = clock
    // All windows share one sender, so what the service refused from one is left out for the
    // others too.
    this.sender = new HeartbeatSender({ apiBase, fetch, clock })
  }

  bind(windowId: number, { ownerId, token }: LinkedLogin): void {
    if (this.disposed || !ownerId || typeof token !== 'string') return
    const bound = this.bindings.get(windowId)
    // Binding the same login again keeps the binding with its health, attempt count and retry
    // delay.
    if (bound?.ownerId === ownerId && bound.token === token) return
    // Ending aborts the old login's request, so a late reply can't change any health that is shown
    // from now on.
    bound?.end()

    const { options, clock, sender } = this
    const binding = new HeartbeatBinding({
      ownerId,
      token,
      clientInfo: options.clientInfo,
      readers: {
        // The readers are fixed to this window and login; a new login gets a new binding with new
        // readers.
        control: () => options.control(windowId, token),
        diagnostics: () => options.diagnostics(windowId),
        publishing: options.publishing,
        monitoring: options.monitoring,
        monitorControl: () => options.monitorControl(windowId, ownerId),
        queue: () => options.queue(windowId, ownerId),
        update: () => options.update(ownerId),
      },
      sender,
      report: (code, details) =>
        void reportConnection(options.onDiagnostic, windowId, code, details),
      clock,
      intervalMs: options.intervalMs ?? 60_000,
      healthTimeoutMs: options.healthTimeoutMs ?? 3_000,
    })
    this.bindings.set(windowId, binding)
    this.wakeIn(0)
  }

  detach(windowId: number): void {
    this.bindings.get(windowId)?.end()
    this.bindings.delete(windowId)
    // The timer belongs to all windows, so it stops only with the last one.
    if (this.bindings.size > 0) return
    this.stopTimer?.()
    this.stopTimer = undefined
  }

  health(windowId: number, token?: string): HeartbeatHealth | undefined {
    const binding = this.bindings.get(windowId)
    // With a token, the health is given only if the window still holds that token, so a caller
    // never gets that of another login.
    return token === undefined || binding?.token === token ? binding?.health : undefined
  }

  /** Sends the window's heartbeat at once. True when the service has recorded it. */
  async refresh(windowId: number): Promise<boolean> {
    return (await this.bindings.get(windowId)?.sendNow()) ?? false
  }

  /** Sends every heartbeat that is due. */
  async flush(): Promise<void> {
    await Promise.all(Array.from(this.bindings.values(), (binding) => binding.sendDue()))
  }

  dispose(): void {
    // Set first, so that no later bind can start a heartbeat or timer again.
    this.disposed = true
    for (const windowId of this.bindings.keys()) this.detach(windowId)
  }

  /** One timer serves all windows. A pass that is set or running also serves a new window. */
  private wakeIn(delayMs: number): void {
    const { schedule = true } = this.options
    // During a pass no timer is set, because its end looks at all bindings, including those added
    // meanwhile.
    if (!schedule || this.stopTimer || this.passing || this.bindings.size === 0) return
    this.stopTimer = after(delayMs, () => void this.pass())
  }

  private async pass(): Promise<void> {
    // The timer has fired, and wakeIn would take a leftover stop function for one that is still
    // set.
    this.stopTimer = undefined
    this.passing = true
    await this.flush()
    this.passing = false
    // If all windows went away during the pass, the minimum of nothing is Infinity, and wakeIn
    // returns before using it.
    const next = Math.min(...Array.from(this.bindings.values(), ({ nextAt }) => nextAt))
    this.wakeIn(Math.max(next - this.clock(), MIN_WAKE_MS))
  }
}
