import { marksOf, publishError } from '../publishing-error.ts'
import type { HandoffOptions, PublishingWindow } from './window-contract.ts'

/** How every adapter ends an execution. */

/** Reasons for a stop that say more than that it was stopped. */
const TELLING_STOPS = new Set<unknown>([
  'CREDENTIAL_CHANGED',
  'CREDENTIAL_MISSING',
  'PUBLISH_LEASE_ENDED',
  'PUBLISH_STATE_CONFLICT',
  'CLOUD_UNAVAILABLE',
  'CLOUD_REQUEST_FAILED',
  'SESSION_CHANGED',
])

export interface SettleOptions {
  /** The engine's signal. */
  outerSignal: AbortSignal | undefined
  /** The adapter's own deadline. */
  signal: AbortSignal
  timeoutCode: string
  /** The messages for a stop and for a time-out. */
  stopped: string
  timeout: string
}

/** The error to throw: after a stop or a time-out, whatever was caught is only its consequence. */
export function settlePublishingError(
  error: unknown,
  { outerSignal, signal, timeoutCode, stopped, timeout }: SettleOptions,
): unknown {
  if (!outerSignal?.aborted) return signal.aborted ? publishError(timeoutCode, timeout) : error
  const reason: unknown = outerSignal.reason
  const { code, manualTakeover } = marksOf(reason)
  // An error of the runtime may have a number there.
  const isTelling = TELLING_STOPS.has(code) || String(code).endsWith('_PUBLICATION_UNCONFIRMED')
  if (reason instanceof Error && isTelling) return reason
  const stop = publishError('EXECUTION_STOPPED', stopped)
  if (manualTakeover === true) stop.manualTakeover = true
  return stop
}

type EndingWindow = Pick<
  PublishingWindow,
  'diagnostic' | 'collectDiagnostic' | 'collectFailureBundle' | 'retain' | 'dispose'
>

/** Hands a failed window to the user and closes any other. Nothing here replaces the error. */
export async function finishPublishingWindow(
  browser: EndingWindow | undefined,
  error?: unknown,
  { mayBeSent }: Pick<HandoffOptions, 'mayBeSent'> = {},
): Promise<void> {
  if (!browser) return
  if (error === undefined) return browser.dispose()

  const { code, skipFailureBundle, closeWindowOnHandoff, manualTakeover, observeReceipt } =
    marksOf(error)
  const isStop = code === 'EXECUTION_STOPPED'
  await browser.collectDiagnostic().catch(() => {})
  addDetails(error, () => browser.diagnostic())
  if (!isStop && skipFailureBundle !== true) {
    // Not waited for: the report of the failure goes ahead of it.
    addDetails(error, () => ({
      pageBundlePending: browser.collectFailureBundle().catch(() => null),
    }))
  }
  if (closeWindowOnHandoff === true || (isStop && manualTakeover !== true)) return browser.dispose()

  const message = (error instanceof Error && error.message) || '自动处理未完成'
  try {
    await browser.retain(message, {
      // An error of the runtime may have a number there.
      code: typeof code === 'string' ? code : undefined,
      observeReceipt: observeReceipt === true,
      mayBeSent,
    })
  } catch {
    addDetails(error, () => ({ manualHandoffUnavailable: true }))
  }
  addDetails(error, () => browser.diagnostic())
}

/** What the error says itself stays as it is. */
function addDetails(error: unknown, details: () => object): void {
  try {
    const marks = marksOf(error)
    marks.diagnostic = { ...details(), ...marks.diagnostic }
  } catch {
    // The failure matters more than its details.
  }
}
