/*
 * Polls the inspection of the publish button until it is ready, can't become ready, or the time or
 * the number of probes runs out.
 */
import { within } from '../../../../core/time-limit.ts'
import { sleep } from '../../../../core/timers.ts'
import { limitedMs } from '../../shared/time-limits.ts'
import type { InspectResult, NativeSubmitter } from './native-submitter.ts'

/**
 * Bounds the probes besides the time: at the default pause, 64 pauses of 150 ms take 9.6 s, just
 * inside the 10 s wait.
 */
const MAX_PROBES = 64
const WAIT_MS = 10_000
const POLL_MS = 150
const MAX_POLL_MS = 1000

const HOPELESS = ['cancelled', 'window-closed', 'debugger-unavailable', 'unsupported-origin']
const TIME_UP: InspectResult = { ready: false, reason: 'native-target-timeout' }

interface WaitOptions {
  signal: AbortSignal
  timeoutMs?: number
  pollMs?: number
  onProbe?: (result: InspectResult, probe: number) => void
}

/** Outlasts a toast over the button. Answers the last probe; only a stop of the task is thrown. */
export async function waitForXiaohongshuFinalTarget(
  submitter: Pick<NativeSubmitter, 'inspect'>,
  { signal, timeoutMs, pollMs, onProbe }: WaitOptions,
): Promise<InspectResult> {
  const deadline = Date.now() + limitedMs(timeoutMs, WAIT_MS)
  const pauseMs = limitedMs(pollMs, POLL_MS, MAX_POLL_MS)
  const timeLeft = () => deadline - Date.now()
  let result = TIME_UP
  for (let probe = 1; probe <= MAX_PROBES && timeLeft() > 0; probe += 1) {
    signal.throwIfAborted()
    // A probe that fails or overruns becomes TIME_UP, whose reason isn't hopeless, so polling goes
    // on. The catch swallows an abort too, hence the second check of the signal below.
    result = await within(Math.max(1, timeLeft()), signal, submitter.inspect()).catch(() => TIME_UP)
    signal.throwIfAborted()
    onProbe?.(result, probe)
    if (result.ready || HOPELESS.includes(result.reason)) break
    if (timeLeft() > 0) await sleep(Math.min(pauseMs, timeLeft()), signal)
  }
  return result
}
