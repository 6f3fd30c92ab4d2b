import { randomUUID } from 'node:crypto'
import { sha256 } from '../../core/digest.ts'
import type { HttpFetch } from '../../core/http.ts'
import type { StringEncryption } from '../../core/string-encryption.ts'
import { after } from '../../core/timers.ts'
import type { ClientInfo, LinkedLogin } from '../../link/connection-info.ts'
import { DiagnosticBundleCache } from '../bundles/bundle-cache.ts'
import type { DetailFilters } from '../events/diagnostic-details.ts'
import { diagnosticEvent, type DiagnosticEvent } from '../events/diagnostic-event.ts'
import { environment } from './outbox-file.ts'
import { OwnerOutbox } from './owner-outbox.ts'
import {
  capturedBundle,
  captureReport,
  pendingCapture,
  pendingReport,
} from '../bundles/page-capture.ts'
import { ReportDelivery } from './report-delivery.ts'

const DELAY_MS = 1_000
/** The same trouble is told once within this time. */
const REPEAT_MS = 10 * 60 * 1000

export interface AutomaticDiagnosticsOptions {
  apiBase: string
  /** Where reports wait; without a folder, or without encryption, they wait in memory. */
  folder: string | undefined
  encryption: StringEncryption
  clientInfo: ClientInfo
  fetch: HttpFetch
  detailFilters: DetailFilters
  clock?: () => number
  /** When off, reports only go out on request. */
  schedule?: boolean
}

/** How the reports of a window's owner do, for its heartbeat. */
export interface OutboxHealth {
  pendingCount: number
  /** Whether the reports would outlast the host. */
  durable: boolean
  lastAttemptAt?: string
  lastSuccessAt?: string
  lastStatus?: string
  retryAt?: string
}

interface Owner {
  outbox: OwnerOutbox
  delivery: ReportDelivery
}

/**
 * Reports to the service what goes wrong on this computer. Reports wait for their owner's login,
 * encrypted on disk; nothing that happens to them touches the work that they tell of.
 */
export class AutomaticDiagnostics {
  private readonly options: AutomaticDiagnosticsOptions
  private readonly clock: () => number
  private readonly clientInfo: ClientInfo
  private readonly bundles: DiagnosticBundleCache
  private readonly logins = new Map<number, Readonly<LinkedLogin>>()
  private readonly owners = new Map<string, Owner>()
  private stopTimer: (() => void) | undefined
  private disposed = false

  constructor(options: AutomaticDiagnosticsOptions) {
    const { folder, encryption, clientInfo, clock = Date.now } = options
    this.options = options
    this.clock = clock
    this.clientInfo = environment(clientInfo)
    this.bundles = new DiagnosticBundleCache({ folder, encryption, clock })
  }

  bind(windowId: number, { ownerId, token }: LinkedLogin): void {
    if (this.disposed || !ownerId || typeof token !== 'string' || token.length < 8) return
    const bound = this.logins.get(windowId)
    if (bound?.ownerId === ownerId && bound.token === token) {
      this.sendSoon()
      return
    }
    this.detach(windowId)
    this.logins.set(windowId, Object.freeze({ ownerId, token }))
    const { outbox, delivery } = this.owner(ownerId)
    delivery.reset()
    void outbox.settled().then(() => this.sendSoon())
  }

  /** Reports of an owner who has no window left wait for the next one. */
  detach(windowId: number): void {
    const login = this.logins.get(windowId)
    this.logins.delete(windowId)
    if (login && !this.loginOf(login.ownerId)) this.owners.get(login.ownerId)?.delivery.interrupt()
  }

  /**
   * Queues a report of what the input tells, if that is anything known. Returns once it is stored. A
   * page that is still being captured gets a report of its own when that ends.
   */
  async record(windowId: number, input: unknown): Promise<void> {
    const login = this.logins.get(windowId)
    const capture = pendingCapture(input)
    const told = capture ? pendingReport(input) : input
    const event = diagnosticEvent(told, this.options.detailFilters)
    if (!login || !event) return
    const isCurrent = () => this.logins.get(windowId) === login
    void capture
      ?.then(async (bundle) => {
        if (isCurrent()) await this.record(windowId, captureReport(input, bundle))
      })
      .catch(() => {})

    const { ownerId } = login
    const key = this.duplicateKey(event)
    await this.owner(ownerId).outbox.add(key, async () => {
      if (!isCurrent()) return undefined
      const clientEventId = randomUUID()
      const collectedAt = new Date(this.clock()).toISOString()
      const bundle = event.pageBundle && capturedBundle(told)
      if (bundle) await this.bundles.put(ownerId, clientEventId, bundle)
      return { key, clientEventId, collectedAt, clientInfo: this.clientInfo, event }
    })
    this.sendSoon()
  }

  async health(windowId: number): Promise<OutboxHealth | undefined> {
    const login = this.logins.get(windowId)
    if (!login) return undefined
    const { outbox, delivery } = this.owner(login.ownerId)
    await outbox.settled()
    if (this.logins.get(windowId) !== login) return undefined
    const { lastAttemptAt, lastSuccessAt, lastStatus } = outbox.health
    return {
      pendingCount: outbox.waiting().length,
      durable: outbox.durable,
      lastAttemptAt: isoTime(lastAttemptAt),
      lastSuccessAt: isoTime(lastSuccessAt),
      lastStatus,
      retryAt: delivery.nextAt > this.clock() ? isoTime(delivery.nextAt) : undefined,
    }
  }

  /** Sends the reports of the window's owner now. True when none is left behind. */
  async flushForSender(windowId: number): Promise<boolean> {
    const login = this.logins.get(windowId)
    if (!login) return false
    const { outbox, delivery } = this.owner(login.ownerId)
    await outbox.settled()
    await delivery.idle()
    if (this.logins.get(windowId) !== login) return false
    const hadReports = outbox.waiting().length > 0
    delivery.nextAt = 0
    await delivery.sendDue()
    return (
      this.logins.get(windowId) === login &&
      outbox.waiting().length === 0 &&
      (!hadReports || outbox.health.lastStatus === 'ok')
    )
  }

  /** Sends what is due, for every owner. */
  async flush(): Promise<void> {
    await Promise.all(Array.from(this.owners.values(), ({ delivery }) => delivery.sendDue()))
  }

  dispose(): void {
    this.disposed = true
    this.stopTimer?.()
    for (const windowId of this.logins.keys()) this.detach(windowId)
  }

  private owner(ownerId: string): Owner {
    const known = this.owners.get(ownerId)
    if (known) return known
    const { apiBase, fetch, folder, encryption, detailFilters } = this.options
    const { bundles, clock } = this
    const outbox = new OwnerOutbox({ ownerId, folder, encryption, detailFilters, clock })
    const login = () => this.loginOf(ownerId)
    const delivery = new ReportDelivery({ apiBase, fetch, outbox, bundles, login, clock })
    const owner = { outbox, delivery }
    this.owners.set(ownerId, owner)
    return owner
  }

  /** The login of the owner's window that was bound first. */
  private loginOf(ownerId: string): Readonly<LinkedLogin> | undefined {
    return [...this.logins.values()].find((login) => login.ownerId === ownerId)
  }

  /** One timer serves all owners. */
  private sendSoon(delayMs = DELAY_MS): void {
    const { schedule = true } = this.options
    if (!schedule || this.stopTimer || this.logins.size === 0) return
    this.stopTimer = after(delayMs, () => {
      this.stopTimer = undefined
      void this.flush().then(() => this.sendAgain())
    })
  }

  private sendAgain(): void {
    const dueTimes = [...this.owners.values()]
      .filter(({ outbox }) => this.loginOf(outbox.ownerId) && outbox.waiting().length > 0)
      .map(({ delivery }) => delivery.nextAt)
    if (dueTimes.length === 0) return
    this.sendSoon(Math.max(Math.min(...dueTimes) - this.clock(), DELAY_MS))
  }

  /** Failures of publishing and what the AI did are told once, anything else from time to time. */
  private duplicateKey(event: DiagnosticEvent): string {
    const { kind, resultCheckTrigger } = event
    // Each automatic check of a result has an order of its own; what it finds is the same.
    const automaticCheck = kind === 'publishing' && resultCheckTrigger === 'automatic'
    const text = JSON.stringify(automaticCheck ? { ...event, commandId: undefined } : event)
    const once = kind === 'publishing' || event.action === 'aiAssist'
    return sha256(once ? text : text + Math.floor(this.clock() / REPEAT_MS))
  }
}

function isoTime(time: number | undefined): string | undefined {
  return time === undefined ? undefined : new Date(time).toISOString()
}
