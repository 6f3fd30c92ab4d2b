import { all, only } from '../../../../page/elements.ts'
import type {
  HostState,
  XiaohongshuFinalArmInput,
  XiaohongshuFinalGuardIntent,
  XiaohongshuFinalGuardStatus,
} from '../final-form-contract.ts'
import { blockEvent } from '../../../../publishing/window/page/hold-click.ts'
import { guardEvents } from '../../../kit/page/guarded-events.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import { FORM, pinDocument } from './form-parts.ts'
import { hasSameNodes, isChange, takeSnapshot, type FormSnapshot } from './form-snapshot.ts'
import { parsePermit } from './permit.ts'
import { personsClick } from './persons-click.ts'

const MAX_BLOCKED_EVENTS = 9999

const BLOCKED_REASONS: Record<HostState, string> = {
  unique: 'blocking-final-form',
  absent: 'awaiting-final-form',
  ambiguous: 'ambiguous-host',
  unknown: 'unknown-host',
}

type GuardState =
  | { phase: 'blocked' }
  | { phase: 'armed'; permit: XiaohongshuFinalArmInput; snapshot: FormSnapshot }
  | { phase: 'consumed'; reason: 'publish-consumed'; nonce: string }
  | { phase: 'revoked'; reason: string }

/**
 * The platform's publish button lies in a closed tree and announces itself by the event "publish". The
 * guard stops every such event but one: the first under a permit, while the form is as the permit froze
 * it. A document can be armed once, and any doubt leaves it blocked.
 */
export class PublishGuard {
  private readonly isBound = pinDocument()
  private state: GuardState = { phase: 'blocked' }
  private watch: { observer: MutationObserver; stop: () => void } | undefined
  private blockedEvents = 0
  private lastBlockReason: string | null = null

  listen(): void {
    guardEvents({
      types: ['publish'],
      judge: (event) => this.judge(event),
      stepOf: () => 'publish',
      hasPassed: () => personsClick().passedAt !== undefined,
    })
  }

  status(): XiaohongshuFinalGuardStatus {
    const bindingMatches = this.isBound()
    const hostState = bindingMatches ? findHost().state : 'unknown'
    if (!bindingMatches) this.revoke('binding-changed')
    this.checkPermit()
    return {
      installed: true,
      bindingMatches,
      hostState,
      allowPublish: this.state.phase === 'armed',
      blockedEvents: this.blockedEvents,
      lastBlockReason: this.lastBlockReason,
      reason: bindingMatches ? this.reason(BLOCKED_REASONS[hostState]) : 'binding-changed',
    }
  }

  intent(): XiaohongshuFinalGuardIntent {
    const { blockedEvents } = this.status()
    const { state } = this
    return {
      nonce: state.phase === 'consumed' ? state.nonce : null,
      consumed: state.phase === 'consumed',
      revoked: state.phase === 'revoked',
      armed: state.phase === 'armed',
      blockedEvents,
      reason: this.reason('publish-blocked'),
    }
  }

  arm(input: unknown): void {
    try {
      must(this.state.phase === 'blocked', 'arm-consumed')
      const permit = parsePermit(input)
      must(this.isBound(), 'binding-changed')
      const snapshot = takeSnapshot(permit.expected)
      must(snapshot, 'final-snapshot-unconfirmed')
      must(typeof MutationObserver === 'function', 'final-observer-unavailable')
      this.startWatch(snapshot.root, permit.expiresAt)
      this.state = { phase: 'armed', permit, snapshot }
    } catch (error) {
      this.revoke(reasonOf(error, 'invalid-arm'))
    }
  }

  /** A permit that was used stays on record. */
  revoke(reason: string): void {
    if (this.state.phase === 'consumed' || this.state.phase === 'revoked') return
    this.state = { phase: 'revoked', reason }
    this.stopWatch()
  }

  private judge(event: Event): void {
    this.checkPermit()
    if (this.consume(event)) return
    blockEvent(event)
    this.blockedEvents = Math.min(this.blockedEvents + 1, MAX_BLOCKED_EVENTS)
    this.lastBlockReason = this.blockReason(event)
  }

  private consume(event: Event): boolean {
    if (this.state.phase !== 'armed') return false
    const { permit, snapshot } = this.state
    if (event.target !== snapshot.host || !(event instanceof CustomEvent) || !event.composed) {
      this.revoke('publish-event-unconfirmed')
      return false
    }
    this.state = { phase: 'consumed', reason: 'publish-consumed', nonce: permit.nonce }
    this.stopWatch()
    return true
  }

  private checkPermit(delivered: MutationRecord[] = []): void {
    if (this.state.phase !== 'armed') return
    const { permit, snapshot } = this.state
    try {
      must(this.isBound(), 'binding-changed')
      must(Date.now() < permit.expiresAt, 'permit-expired')
      must(this.watch, 'final-snapshot-unconfirmed')
      // The observer reports in batches, too late for a change just before the event.
      const records = [...delivered, ...this.watch.observer.takeRecords()]
      must(!records.some((record) => isChange(record, snapshot)), 'final-snapshot-changed')
      const fresh = takeSnapshot(permit.expected)
      must(fresh && hasSameNodes(snapshot, fresh), 'final-snapshot-changed')
    } catch (error) {
      this.revoke(reasonOf(error, 'final-snapshot-unconfirmed'))
    }
  }

  private startWatch(root: Element, expiresAt: number): void {
    const observer = new MutationObserver((records) => this.checkPermit(records))
    observer.observe(document.documentElement, {
      subtree: true,
      childList: true,
      characterDataOldValue: true,
      attributeOldValue: true,
    })
    // Typing into the title changes no node and no attribute.
    const listening = new AbortController()
    const onEdit = ({ target }: Event) => {
      if (target instanceof Node && root.contains(target)) this.checkPermit()
    }
    for (const type of ['input', 'change']) {
      document.addEventListener(type, onEdit, { capture: true, signal: listening.signal })
    }
    const expiry = setTimeout(() => this.revoke('permit-expired'), expiresAt - Date.now())
    const stop = () => {
      observer.disconnect()
      listening.abort()
      clearTimeout(expiry)
    }
    this.watch = { observer, stop }
  }

  private stopWatch(): void {
    this.watch?.stop()
    this.watch = undefined
  }

  private reason(whileBlocked: string): string {
    const { state } = this
    if (state.phase === 'blocked') return whileBlocked
    return state.phase === 'armed' ? 'final-form-armed' : state.reason
  }

  private blockReason({ target }: Event): string {
    if (!this.isBound()) return 'binding-changed'
    const { state, host } = findHost()
    if (state === 'ambiguous') return this.reason('ambiguous-host')
    return this.reason(host === target ? 'publish-blocked' : 'unknown-host')
  }
}

function findHost(): { state: HostState; host?: Element } {
  const [host, second] = all(document, FORM.host)
  if (!host) return { state: 'absent' }
  if (second) return { state: 'ambiguous' }
  const isInForm = only(all(document, FORM.root))?.contains(host)
  return isInForm ? { state: 'unique', host } : { state: 'unknown' }
}
