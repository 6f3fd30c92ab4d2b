import { sleep } from '../../../../core/timers.ts'
import type {
  XiaohongshuGenerationObserver,
  XiaohongshuGenerationTransaction,
} from '../../cards/generation-contract.ts'
import {
  isOwnedXiaohongshuGenerationReceipt,
  type XiaohongshuGenerationReceipt,
} from '../../cards/generation-receipt.ts'
import type { StageOptions } from '../../shared/steps.ts'
import type { XiaohongshuFinalReviewInput } from '../final-transition.ts'

const GENERATION_WAIT_MS = 10_000
const LOOK_MS = 50

export type Generation = Omit<XiaohongshuGenerationObserver, 'begin' | 'dispose'>

/**
 * The proof that the form at this address came from this window's verified layout, through a generation
 * that was observed whole. Without it nothing is submitted.
 */
export interface FinalContext {
  readonly review: XiaohongshuFinalReviewInput
  readonly receipt: XiaohongshuGenerationReceipt
  readonly transaction: XiaohongshuGenerationTransaction
  readonly href: string
}

/** The news of the last card's download may come after the form that shows it. */
export async function awaitTransaction(
  generation: Generation,
  { signal, now = Date.now, deadline = Infinity }: StageOptions,
): Promise<XiaohongshuGenerationTransaction | undefined> {
  const until = Math.min(deadline, now() + GENERATION_WAIT_MS)
  while (now() < until && mayStillComplete(generation)) await sleep(LOOK_MS, signal)
  const transaction = generation.transaction()
  return isOwnedXiaohongshuGenerationReceipt(transaction?.receipt) ? transaction : undefined
}

function mayStillComplete(generation: Generation): boolean {
  const { stage } = generation.snapshot()
  const wasRefused = stage === 'failed' || (stage === 'complete' && !generation.receipt())
  return (
    !generation.transaction() && !wasRefused && generation.proofSnapshot().failedDownloads === 0
  )
}
