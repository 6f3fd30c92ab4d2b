import { sleep } from '../../core/timers.ts'
import type { EngineContext } from './engine-login-types.ts'
import type { LoginEntry } from './login-entry.ts'
import { NOT_READY, unsettledVerdict } from './login-verdicts.ts'

export interface CheckTiming {
  /** How long a page has to show a login. */
  readyMs: number
  /** How long it must then keep showing it. */
  readySettleMs: number
}

const POLL_MS = 250
const RECHECK_MS = 8000
const RECHECK_MARGIN_MS = 1500

/** Finds out whether the entry's window is signed in, and leaves the verdict in the entry. */
export async function checkLogin(
  entry: LoginEntry,
  context: EngineContext,
  timing: CheckTiming,
): Promise<void> {
  await settle(entry, context, timing)
  if (entry.verdict.code === NOT_READY) await consultAssistance(entry, context, timing)
  entry.probeCheckedAt = new Date().toISOString()
  const isLeft = !entry.window && !entry.options.checkOnly
  if (entry.verdict.code === NOT_READY && !isLeft) {
    entry.verdict = unsettledVerdict(entry.facts.aiVerdict)
  }
}

/** One good look is not enough: a page can show its user for seconds before it demands a login. */
async function settle(
  entry: LoginEntry,
  context: EngineContext,
  { readyMs, readySettleMs }: CheckTiming,
): Promise<void> {
  const deadline = Date.now() + readyMs
  let readySince: number | undefined
  for (;;) {
    await entry.inspect(context)
    const { status } = entry.verdict
    const now = Date.now()
    readySince = status === 'ready' ? (readySince ?? now) : undefined
    // A good run that began in time may finish after the deadline.
    const limit = readySince === undefined ? deadline : readySince + readySettleMs
    if (status === 'error' || !entry.window || now >= limit) return
    await sleep(Math.min(POLL_MS, limit - now))
  }
}

/** Its word alone never makes a login ready, and never clears one. */
async function consultAssistance(
  entry: LoginEntry,
  context: EngineContext,
  { readyMs, readySettleMs }: CheckTiming,
): Promise<void> {
  const advice = await entry.window?.assistLoginCheck().catch(() => null)
  entry.assertCurrent(context)
  if (!advice) return
  entry.facts.aiVerdict = advice.verdict
  if (advice.kind !== 'acted' && advice.kind !== 'reverify-ready') return

  const recheckMs = Math.max(readySettleMs + RECHECK_MARGIN_MS, Math.min(readyMs, RECHECK_MS))
  await settle(entry, context, { readyMs: recheckMs, readySettleMs })
  if (entry.verdict.status === 'ready') {
    advice.consultRes.reportImmediateVerifiedSuccess({
      healedStage: 'monitor-engine-check',
      aiVerdict: advice.verdict,
    })
    return
  }
  if (entry.verdict.code === NOT_READY && advice.kind === 'reverify-ready')
    entry.facts.aiVerdict = 'logged-in-unverified'
  advice.consultRes.reportUnconfirmedFailure('engine_recheck_unverified')
}
