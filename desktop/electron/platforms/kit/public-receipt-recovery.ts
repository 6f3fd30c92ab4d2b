import { deadline, sleep } from '../../core/timers.ts'
import type { Receipt, RecoverReceiptOptions } from '../../publishing/adapter-contract.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { createPublishingWindow } from '../../publishing/window/publishing-window.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'
import type { ProbedPlatform } from './public-probe.ts'

const MATCHES_NEEDED = 2

export interface RecoveryOptions extends RecoverReceiptOptions {
  openWindow?: typeof createPublishingWindow
  timeoutMs?: number
  pollMs?: number
}

/** Waits for the work, and fails if the recovery has been stopped or superseded meanwhile. */
type WhileCurrent = <T>(work: Promise<T>) => Promise<T>

export interface RecoveryRules {
  /** The reading window. Its prefix is that of the recovery's own failures too. */
  pages: ProbedPlatform
  show: boolean
  timeoutMs: number
  pollMs: number
  texts: Record<'elsewhere' | 'movedWhileReading' | 'stopped' | 'unconfirmed', string>
  /** One look at the page: whether it shows the post. */
  showsPost(browser: PublishingWindow): Promise<boolean>
  /** After each look that hasn't ended the recovery. */
  betweenLooks?(browser: PublishingWindow, whileCurrent: WhileCurrent): Promise<void>
}

/** Verifies the post that a checkpoint names, in a window that can neither write nor go elsewhere. */
export async function recoverPublicReceipt(
  { url, contentHash }: Receipt,
  rules: RecoveryRules,
  options: RecoveryOptions,
): Promise<Receipt> {
  const { cookies, pageScripts, assertCurrent, onWindowReady } = options
  const { openWindow = createPublishingWindow, pollMs = rules.pollMs } = options
  const { texts, show } = rules
  const { canonical, ...pages } = rules.pages
  const signal = deadline(options.timeoutMs ?? rules.timeoutMs, options.signal)
  const requireCurrent = async () => {
    signal.throwIfAborted()
    await assertCurrent()
  }
  const whileCurrent: WhileCurrent = async (work) => {
    const result = await work
    await requireCurrent()
    return result
  }
  const isPost = (address: string) => canonical(address) === url

  let opened: PublishingWindow | undefined
  try {
    await requireCurrent()
    const browser = await openWindow(
      { cookies, pageScripts, signal, show },
      { ...pages, gateNavigation: () => true, beforeNavigate: isPost },
    )
    opened = browser
    await requireCurrent()
    onWindowReady(
      () => browser.focus(),
      () => browser.diagnostic(),
    )
    await whileCurrent(browser.load(url))
    const requireAddress = (message: string) => {
      if (!isPost(browser.url())) publishFail(`${pages.errorPrefix}_URL_CHANGED`, message)
    }
    for (let matches = 0; ; await whileCurrent(sleep(pollMs, signal))) {
      requireAddress(texts.elsewhere)
      matches = (await whileCurrent(rules.showsPost(browser))) ? matches + 1 : 0
      requireAddress(texts.movedWhileReading)
      if (matches === MATCHES_NEEDED) return { url, contentHash }
      await rules.betweenLooks?.(browser, whileCurrent)
    }
  } catch (error) {
    if (options.signal.aborted) publishFail('EXECUTION_STOPPED', texts.stopped)
    if (signal.aborted) publishFail(`${pages.errorPrefix}_UNCONFIRMED`, texts.unconfirmed)
    throw error
  } finally {
    onWindowReady(null)
    // A session that can't be wiped must not cost the receipt of a post that is out.
    await opened?.dispose().catch(options.onObservation)
  }
}
