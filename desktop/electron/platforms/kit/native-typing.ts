import type { AnyRun } from './adapter-run.ts'

const READ_BACK_MS = 2000
const READ_POLL_MS = 100

/**
 * Waits the moment that a page needs to answer native input. The test answers true when it has, false
 * when it never will, and undefined to be asked again; `steadyMs` is how long it must stay true.
 */
export async function readBack(
  run: AnyRun,
  test: () => Promise<boolean | undefined>,
  { steadyMs = 0 } = {},
): Promise<boolean> {
  let trueSince: number | undefined
  const look = async () => {
    const verdict = await test()
    if (verdict === false) return 'refused'
    trueSince = verdict ? (trueSince ?? Date.now()) : undefined
    return trueSince !== undefined && Date.now() - trueSince >= steadyMs && 'taken'
  }
  const pollMs = Math.min(run.timing.pollMs, READ_POLL_MS)
  return (await run.poll(READ_BACK_MS, look, pollMs)) === 'taken'
}
