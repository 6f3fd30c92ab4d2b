import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import { awaitedInStage } from '../../../publishing/manager/publishing-stages.ts'
import type { PlatformProblem } from './staged-commands.ts'
import { stagedPage, type StagedRun } from './staged-platform.ts'

/** Ten seconds, apart from what a person or the computer's sleep takes within a poll. */
const MAX_POLLS = 28

/**
 * What the page says against the publication after a click of the run. It may as well speak of other
 * things, as banners do, so it ends the run only if nothing else comes of the click.
 */
export class ClickObjection {
  private readonly run: StagedRun
  private heard: PlatformProblem | undefined
  private polls = 0

  constructor(run: StagedRun) {
    this.run = run
  }

  /** Called at the end of each poll, with the stage that it has reached. */
  async heed(stage: PublishingStage): Promise<void> {
    const { run } = this
    // A person mends it themselves. A failed run would only leave them the window, and whoever simply clicks
    // again could publish twice.
    if (!run.options.automatic || !run.hasGrant) return
    const page = stagedPage(run)
    const { error } = await page.command('status')
    // A toast is gone long before its time is up.
    this.heard ??= error ?? undefined
    if (!this.heard || isOthersTurn(stage)) return
    const { ready: editorStands } = await page.command('check', run.spec)
    if (!editorStands) return this.forget()
    this.polls += 1
    if (this.polls >= MAX_POLLS) run.fail([this.heard.code, this.heard.message])
  }

  /** The page has gone on. */
  forget(): void {
    this.heard = undefined
    this.polls = 0
  }
}

/** After a click, "result-link" only says that nothing has come of it yet. */
function isOthersTurn(stage: PublishingStage): boolean {
  return stage !== 'result-link' && awaitedInStage(stage, { isByHand: false }) !== undefined
}
