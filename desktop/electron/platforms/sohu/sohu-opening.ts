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

function stopAt(run: SohuRun, blocker: Blocker): void {
  if (blocker === 'real-name-required') run.stage('account-action')
  // A pack's page function may name one that this client doesn't know.
  if (Object.hasOwn(BLOCKER_FAILURES, blocker)) run.fail(BLOCKER_FAILURES[blocker])
}
