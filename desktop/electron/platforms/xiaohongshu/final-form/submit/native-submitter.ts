/*
 * Proves where the publish button is, arms a guard in the page for one click, presses natively and
 * then looks for evidence that the press was taken. `click` runs the steps in a fixed order: focus
 * and first proof, witness, arming and second proof, last check for a post, press, confirmation.
 * Private steps throw on trouble, and `inspect` and `click` turn that into a reason. The attempt
 * flag, the permit's end and the pending revocation are the shared state that keeps the click
 * single and lets an armed permit be revoked on every way out.
 */
import { isRecord } from '#bridge/shapes.ts'
import { clickPage } from '../../../../accounts/outside-windows/page-input.ts'
import { membersOf } from '../../../../core/foreign-data.ts'
import { isTimeUp, within } from '../../../../core/time-limit.ts'
import { sleep } from '../../../../core/timers.ts'
import {
  callScript,
  publishingCommandScript,
} from '../../../../publishing/window/commands/command-scripts.ts'
import type { PublishingWindow } from '../../../../publishing/window/window-contract.ts'
import { findMainDocument, isSameDocument } from '../../shared/main-document.ts'
import { must, reasonOf, refuse, Refused } from '../../shared/refused.ts'
import type { Reply, StepWindow } from '../../shared/steps.ts'
import { COMMAND_LIMIT_MS, limitedMs } from '../../shared/time-limits.ts'
import { PERMIT_MS, type ExpectedNote } from '../final-form-contract.ts'
import { isOnCreatorHost } from '../final-form-rules.ts'
import guardCommand from '../page/guard.page.ts?page'
import witnessPublishEvent from '../page/witness.page.ts?page'
import { provePoint, type ProvedPoint, type Send } from './click-point.ts'
import { isGone, runInGuardWorld, startInGuardWorld } from './guard-world.ts'

/**
 * Counted from the end of the wait for the witness, not from the click.
 */
const INTENT_MS = 3000
const INTENT_POLL_MS = 50
/**
 * Bounds the cleanup, so that a page that doesn't answer can't hold back the result of the click.
 */
const REVOKE_MS = 500

type SubmitterWindow = Pick<StepWindow, 'url' | 'command'> &
  Pick<PublishingWindow, 'window' | 'prepareNativeInput'>

export type InspectResult = ProvedPoint | { ready: false; reason: string }

/**
 * `clicked: false` doesn't prove that nothing was pressed: a press whose intent stays unconfirmed
 * is answered in the same way.
 */
export type XiaohongshuFinalClickResult =
  | { clicked: true; ready: true; consumed: true; action: 'final-publish'; step: 'final-publish' }
  | { clicked: false; ready: false; consumed?: undefined; reason: string }

interface SubmitterOptions {
  signal: AbortSignal
  commandTimeoutMs?: number
}

export function createXiaohongshuFinalNativeSubmitter(
  browser: SubmitterWindow,
  options: SubmitterOptions,
): NativeSubmitter {
  return new NativeSubmitter(browser, options)
}

/** Makes a window's one publish click. Only reads are ever repeated, and no method throws. */
export class NativeSubmitter {
  private readonly browser: SubmitterWindow
  private readonly signal: AbortSignal
  private readonly commandMs: number
  /**
   * Never set back, so a refused or cancelled attempt also uses up this instance.
   */
  private attempted = false
  /**
   * Undefined until an arming begins; until then there is nothing to revoke.
   */
  private permitEnd: number | undefined
  /**
   * Shared by the abort listener and the end of `click`, so that the revoke is sent once and both
   * can wait for it.
   */
  private revocation: Promise<unknown> | undefined

  constructor(browser: SubmitterWindow, { signal, commandTimeoutMs }: SubmitterOptions) {
    this.browser = browser
    this.signal = signal
    this.commandMs = limitedMs(commandTimeoutMs, COMMAND_LIMIT_MS)
  }

  /** Finds the button and proves its point, without touching the page. */
  async inspect(): Promise<InspectResult> {
    const { window } = this.browser
    try {
      this.signal.throwIfAborted()
      must(!isGone(window), 'window-closed')
      must(window.webContents.debugger.isAttached(), 'debugger-unavailable')
      // The address is read once and everything after is held against it, so the proof can't mix
      // two pages.
      const href = this.browser.url()
      must(isOnCreatorHost(href), 'unsupported-origin')
      const frame = findMainDocument(await this.send('Page.getFrameTree'))
      must(frame?.href === href, 'frame-unconfirmed')
      // A refusal is kept as a value for now, because the check of the document below has to run
      // first: on a page that has been replaced, `document-changed` is the truer reason.
      const point = await provePoint(window, this.send).catch((error: unknown) => {
        if (error instanceof Refused) return { ready: false as const, reason: error.reason }
        throw error
      })
      // The frame tree is read again because the page may have navigated during the proof, and the
      // point would then belong to a document that is gone.
      const frameNow = findMainDocument(await this.send('Page.getFrameTree'))
      must(isSameDocument(frame, frameNow) && this.isAt(href), 'document-changed')
      return point
    } catch (error) {
      const otherwise = isTimeUp(error) ? 'native-target-timeout' : 'native-target-unconfirmed'
      return { ready: false, reason: this.explain(error, otherwise) }
    }
  }

  /** The caller holds the service's permission. Any answer but success leaves the outcome uncertain. */
  async click(order: {
    expected: ExpectedNote
    nonce: string
    /** Whether the page has sent a publish request already. */
    hasPosted: () => boolean
  }): Promise<XiaohongshuFinalClickResult> {
    if (this.attempted) return { clicked: false, ready: false, reason: 'submit-consumed' }
    // No wait lies between the check and this line, so of two calls made together the second is
    // refused.
    this.attempted = true
    const revoke = () => void this.revoke()
    // An abort in the middle of a wait revokes at once, without waiting for the running step to
    // end.
    this.signal.addEventListener('abort', revoke)
    try {
      const href = this.browser.url()
      const { window } = this.browser
      const first = await this.focusButton(href)
      // Scripts keep their order, so the witness listens by the time that the guard is armed.
      const witness = startInGuardWorld(window, callScript(witnessPublishEvent, null, guardCommand))
      const point = await this.armAt(first, href, order)
      // Last, with no wait behind it: after a post of the page's own, this click would make a second.
      must(!order.hasPosted(), 'posted-before-click')
      must(await clickPage(window.webContents, point), 'input-not-ready')
      await this.awaitIntent(witness, href, order.nonce)
      const action = 'final-publish'
      return { clicked: true, ready: true, consumed: true, action, step: action }
    } catch (error) {
      // A failure before the press and one after it both end here; only the reason tells them
      // apart.
      const reason = this.explain(error, 'submit-native-unconfirmed')
      return { clicked: false, ready: false, reason }
    } finally {
      this.signal.removeEventListener('abort', revoke)
      // Runs after success as well. It can't change the answer, since the guard world's failures
      // are swallowed.
      await this.revoke()
    }
  }

  private async focusButton(href: string): Promise<ProvedPoint> {
    // Focus comes before the proof, so that the point is measured on the window as it stands once
    // it is ready for input.
    const hasFocus = await this.bounded(() => this.browser.prepareNativeInput())
    must(hasFocus && this.isAt(href), 'input-not-ready')
    const point = await this.inspect()
    return point.ready ? point : refuse(point.reason)
  }

  private async armAt(
    first: ProvedPoint,
    href: string,
    { expected, nonce }: { expected: ExpectedNote; nonce: string },
  ): Promise<ProvedPoint> {
    // Noted before the command leaves: a permit whose answer is lost must be revoked as well.
    const expiresAt = (this.permitEnd = Date.now() + PERMIT_MS)
    const guard = await this.ask('final-form-guard-arm', { nonce, expiresAt, expected })
    // Each member must be literally true: one that is missing or merely truthy counts as not
    // armed.
    const isArmed = [guard.installed, guard.bindingMatches, guard.allowPublish].every(isTrue)
    must(isArmed && this.isAt(href), 'submit-permit-unconfirmed')

    // The arming took time in which the page may have moved or redrawn. The node ids must match
    // the first proof, but the position may differ: the click uses the second point.
    const second = await this.inspect()
    const isSameButton =
      second.ready &&
      second.hostBackendNodeId === first.hostBackendNodeId &&
      second.buttonBackendNodeId === first.buttonBackendNodeId
    must(isSameButton && this.isAt(href), 'submit-target-changed')
    return second
  }

  /** The witness's word counts wherever the page has gone since. Without it the guard itself is asked. */
  private async awaitIntent(witness: Promise<unknown>, href: string, nonce: string): Promise<void> {
    // A late, failed or cancelled witness is treated as silence. A cancellation isn't lost,
    // because `isAt` throws on it just below.
    const witnessed = await within(PERMIT_MS, this.signal, witness).catch(() => undefined)
    if (provesClick(witnessed, nonce)) return
    const until = Date.now() + INTENT_MS
    // Once the page has left the address, its guard can't be asked about this click, so the loop
    // ends at once.
    while (this.isAt(href) && Date.now() < until) {
      if (provesClick(await this.ask('final-form-guard-intent', {}), nonce)) return
      await sleep(INTENT_POLL_MS, this.signal)
    }
    refuse('submit-intent-unconfirmed')
  }

  /** One that reaches the page after the permit's end does nothing, and isn't needed then. */
  private async revoke(): Promise<void> {
    const { permitEnd: deadline } = this
    if (deadline === undefined) return
    // The script carries the permit's own end as its deadline.
    const call = { name: 'final-form-guard-revoke', input: {}, deadline }
    const script = publishingCommandScript(guardCommand, call)
    await (this.revocation ??= runInGuardWorld(this.browser.window, script, REVOKE_MS))
  }

  /**
   * An arrow function held in a field, so that `provePoint` can call it without losing `this`.
   */
  private readonly send: Send = async (method, params) => {
    const { debugger: connection } = this.browser.window.webContents
    const answer: unknown = await this.bounded(() => connection.sendCommand(method, params))
    return membersOf(answer)
  }

  private async ask(name: string, input: object): Promise<Reply> {
    return (await this.bounded(() => this.browser.command(name, input))) as Reply
  }

  /**
   * Takes a function and not a promise, so that nothing is started after an abort. A limit that
   * runs out ends the waiting only: what was begun may still take effect in the page.
   */
  private bounded<Answer>(begin: () => Promise<Answer>): Promise<Answer> {
    this.signal.throwIfAborted()
    return within(this.commandMs, this.signal, begin())
  }

  /**
   * Throws on an abort instead of answering false, so that a cancellation isn't mistaken for a
   * changed address.
   */
  private isAt(href: string): boolean {
    this.signal.throwIfAborted()
    return !isGone(this.browser.window) && this.browser.url() === href
  }

  /**
   * After an abort every error is reported as `cancelled`, whatever it was, since the abort itself
   * makes running steps fail.
   */
  private explain(error: unknown, otherwise: string): string {
    return this.signal.aborted ? 'cancelled' : reasonOf(error, otherwise)
  }
}

/**
 * A revoked permit throws and so stops the polling at once, while an intent that is missing,
 * unconsumed or under another nonce gives false and may be asked for again.
 */
function provesClick(intent: unknown, nonce: string): boolean {
  if (!isRecord(intent)) return false
  must(intent.revoked !== true, 'submit-permit-revoked')
  return intent.consumed === true && intent.nonce === nonce
}

function isTrue(value: unknown): boolean {
  return value === true
}
