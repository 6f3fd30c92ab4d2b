import { marksOf } from '../../publishing/publishing-error.ts'
import { waitForEditor } from '../kit/draft-steps.ts'
import { obstacleAt } from './sohu-addresses.ts'
import type { Blocker, SohuInspection } from './sohu-commands.ts'
import type { SohuRun } from './sohu-run.ts'
import { BLOCKER_FAILURES, FAILURES } from './sohu-texts.ts'

/** Gets the editor on screen: past a sign-in, a verification, or a page that stands in its place. */
export async function openSohuEditor(run: SohuRun): Promise<SohuInspection> {
  const { browser } = run
  const inspect = () => browser.command('inspect', { draftOnly: run.spec.draftOnly })
  let lastObstacle: ReturnType<typeof obstacleAt>

  async function whileMissing({ blocker, verification, login }: SohuInspection): Promise<void> {
    if (blocker) stopAt(run, blocker)
    const obstacle =
      (verification && 'verification') || (login && 'login') || obstacleAt(browser.url())
    if (obstacle) {
      lastObstacle = obstacle
      return run.stage(obstacle)
    }
    // A sign-in that is over explains no time-out.
    if (lastObstacle === 'login') lastObstacle = undefined
    await browser.resumeEditor()
    run.stage('opening')
  }

  await browser.loadEditor()
  try {
    return await waitForEditor<SohuInspection>(run, inspect, whileMissing)
  } catch (error) {
    const isTimeUp = marksOf(error).code === 'SH_EDITOR_NOT_FOUND'
    if (isTimeUp && lastObstacle) run.fail(FAILURES[lastObstacle])
    throw error
  }
}

/**
 * What keeps the account from publishing may show only once the editor has stood for a while. The page then
 * refuses whatever is asked of it, and that alone would be told.
 */
export async function unlessBlocked(run: SohuRun, work: () => Promise<void>): Promise<void> {
  try {
    await work()
  } catch (error) {
    const { draftOnly } = run.spec
    const seen = await run.browser.command('inspect', { draftOnly }).catch(() => undefined)
    if (seen?.blocker) stopAt(run, seen.blocker)
    throw error
  }
}

function stopAt(run: SohuRun, blocker: Blocker): void {
  if (blocker === 'real-name-required') run.stage('account-action')
  // A pack's page function may name one that this client doesn't know.
  if (Object.hasOwn(BLOCKER_FAILURES, blocker)) run.fail(BLOCKER_FAILURES[blocker])
}
