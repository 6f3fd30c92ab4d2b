import { isRecord } from '#bridge/shapes.ts'
import type { HttpFetch } from '../../core/http.ts'
import { discardBody, readJson } from '../../core/response-body.ts'
import { deadline } from '../../core/timers.ts'
import type { LinkedLogin } from '../../link/connection-info.ts'
import type { DiagnosticBundleCache } from '../bundles/bundle-cache.ts'
import { BundleUploadError, uploadDiagnosticBundle } from '../bundles/bundle-upload.ts'
import { errorLogReport } from './error-log-report.ts'
import { jsonBody } from '../bundles/json-text.ts'
import { isIdentifier, type OutboxItem } from './outbox-file.ts'
import type { OwnerOutbox } from './owner-outbox.ts'

const MAX_TURNS = 8
const REPORT_MS = 12_000
const BUNDLE_REQUEST_MS = 30_000
const REPLY_LIMIT_BYTES = 64 * 1024
const FIRST_RETRY_MS = 5_000
const MAX_RETRY_MS = 300_000

/** The service will never take the same report or part, however often it is sent. */
const FINAL_REFUSALS = [400, 413, 422]
/** It has another report under the same id. */
const CONFLICT = 409

export interface ReportDeliveryOptions {
  apiBase: string
  fetch: HttpFetch
  outbox: OwnerOutbox
  bundles: DiagnosticBundleCache
  /** The login to send with. There is none while the owner is signed out; a new login is a new object. */
  login: () => Readonly<LinkedLogin> | undefined
  clock: () => number
}

/** One turn of a pass: whose login it uses, and whether that still holds. */
interface Turn {
  item: OutboxItem
  login: Readonly<LinkedLogin>
  signal: AbortSignal
  isCurrent: () => boolean
}

/** Brings the reports of one owner to the service, one after another, each with its page bundle. */
export class ReportDelivery {
  /** The earliest time of the next pass. */
  nextAt = 0

  private readonly options: ReportDeliveryOptions
  private failures = 0
  private running: Promise<void> | undefined
  private request: AbortController | undefined

  constructor(options: ReportDeliveryOptions) {
    this.options = options
  }

  /** Sends what is due, or waits for the pass under way. */
  sendDue(): Promise<void> {
    this.running ??= this.pass().finally(() => (this.running = undefined))
    return this.running
  }

  async idle(): Promise<void> {
    while (this.running) await this.running
  }

  /** Forgets earlier failures, so that the next pass may begin at once. */
  reset(): void {
    this.failures = 0
    this.nextAt = 0
  }

  /** Ends the request under way. Its report stays. */
  interrupt(): void {
    this.request?.abort()
  }

  private async pass(): Promise<void> {
    const { outbox, login, clock } = this.options
    await outbox.settled()
    if (clock() < this.nextAt) return
    for (let turn = 0; turn < MAX_TURNS; turn++) {
      const active = login()
      const [item] = outbox.waiting()
      if (!active || !item || !(await this.deliver(item, active))) return
    }
  }

  /** Sends one report, or continues with its bundle. False ends the pass. */
  private async deliver(item: OutboxItem, login: Readonly<LinkedLogin>): Promise<boolean> {
    const { outbox, clock } = this.options
    const { signal } = (this.request = new AbortController())
    const isCurrent = () => !signal.aborted && this.options.login() === login
    const turn = { item, login, signal, isCurrent }
    outbox.health.lastAttemptAt = clock()
    this.status = 'network-error'
    try {
      const outcome = item.reportId ? 'accepted' : await this.postReport(turn)
      if (outcome === 'interrupted') return false
      if (outcome === 'accepted') {
        const attachment = item.event.pageBundle ? await this.attachBundle(turn) : 'delivered'
        if (attachment === 'unfinished') {
          this.status = 'uploading'
          this.reset()
          await outbox.postpone(item)
          return true
        }
        this.status = 'ok'
        if (attachment === 'delivered') outbox.health.lastSuccessAt = clock()
      }
      await outbox.complete(item)
      await this.options.bundles.remove(outbox.ownerId, item.clientEventId)
      this.reset()
      return true
    } catch {
      await this.retryLater(item)
      return false
    }
  }

  /** Any failure that may pass throws. */
  private async postReport(turn: Turn): Promise<'accepted' | 'refused' | 'interrupted'> {
    const { item, isCurrent } = turn
    const reply = await this.post('', errorLogReport(item), REPORT_MS, turn)
    if (!isCurrent()) {
      await discardBody(reply)
      return 'interrupted'
    }
    this.status = `http-${reply.status}`
    if (!reply.ok) {
      await discardBody(reply)
      if ([...FINAL_REFUSALS, CONFLICT].includes(reply.status)) return 'refused'
      throw new Error('the service takes no reports at present')
    }
    this.status = 'invalid-ack'
    const receipt = await readJson(reply, REPLY_LIMIT_BYTES)
    if (!isRecord(receipt) || !isIdentifier(receipt.id)) {
      throw new Error('the service did not name the report')
    }
    await this.options.outbox.acknowledge(item, receipt.id)
    return 'accepted'
  }

  /** Any failure that may pass throws. A bundle that can never arrive is given up for its report. */
  private async attachBundle(turn: Turn): Promise<'delivered' | 'unfinished' | 'given-up'> {
    const { outbox, bundles } = this.options
    const { clientEventId } = turn.item
    try {
      const bundle = await bundles.get(outbox.ownerId, clientEventId)
      if (!bundle) throw new BundleUploadError('BUNDLE_UNAVAILABLE')
      const whole = await uploadDiagnosticBundle({
        bundle,
        getPart: (index) => bundles.part(outbox.ownerId, clientEventId, index),
        request: (body) => this.postBundle(body, turn),
      })
      return whole ? 'delivered' : 'unfinished'
    } catch (error) {
      const code = error instanceof BundleUploadError ? error.code : undefined
      if (code === 'BUNDLE_REFUSED') return 'given-up'
      if (code === 'BUNDLE_UNAVAILABLE') {
        if (bundles.readable) return 'given-up'
        this.status = 'bundle-unavailable'
      }
      throw error
    }
  }

  private async postBundle(body: Record<string, unknown>, turn: Turn): Promise<unknown> {
    assertCurrent(turn)
    const reply = await this.post(`/${turn.item.reportId}/bundle`, body, BUNDLE_REQUEST_MS, turn)
    try {
      assertCurrent(turn)
      this.status = `http-${reply.status}`
      if (reply.ok) {
        this.status = 'invalid-ack'
        return await readJson(reply, REPLY_LIMIT_BYTES)
      }
      const final = FINAL_REFUSALS.includes(reply.status) || (await isParentErrorLogMissing(reply))
      if (final) throw new BundleUploadError('BUNDLE_REFUSED')
      throw new Error('the service takes no bundles at present')
    } finally {
      if (!reply.bodyUsed) await discardBody(reply)
    }
  }

  private async post(
    path: string,
    body: unknown,
    timeoutMs: number,
    { login, signal }: Turn,
  ): Promise<Response> {
    const { apiBase, fetch } = this.options
    return fetch(`${apiBase}/api/error-logs${path}`, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${login.token}`,
        'Content-Type': 'application/json',
        'X-VYR-Client': 'desktop',
      },
      body: await jsonBody(body),
      redirect: 'manual',
      signal: deadline(timeoutMs, signal),
    })
  }

  private async retryLater(item: OutboxItem): Promise<void> {
    const { outbox, clock } = this.options
    this.nextAt = clock() + Math.min(FIRST_RETRY_MS * 2 ** Math.min(this.failures, 6), MAX_RETRY_MS)
    this.failures += 1
    // A bundle that doesn't get through must not hold up newer reports.
    if (item.reportId && item.event.pageBundle) await outbox.postpone(item)
    else await outbox.save()
  }

  private set status(status: string) {
    this.options.outbox.health.lastStatus = status
  }
}

function assertCurrent({ isCurrent }: Turn): void {
  if (!isCurrent()) throw new Error('the login has changed')
}

/** Whether the service said so itself; a path that it doesn't know answers 404 in another way. */
async function isParentErrorLogMissing(reply: Response): Promise<boolean> {
  const type = reply.headers.get('content-type') ?? ''
  if (reply.status !== 404 || !type.toLowerCase().includes('application/json')) return false
  const refusal = await readJson(reply, REPLY_LIMIT_BYTES).catch(() => undefined)
  return isRecord(refusal) && typeof refusal.error === 'string' && refusal.error.trim() !== ''
}
