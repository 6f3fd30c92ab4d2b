import { clickSubmitTarget, permitPublishClick } from '../kit/submission.ts'
import type { ToutiaoRun } from './toutiao-run.ts'

/**
 * The only way to a publish click. A publication may pass through a preview, the publish button, its
 * confirmation and the question about advertising before and after that. The page names the step that
 * is due; each is clicked once at most, and each but the preview behind a submit boundary of its own.
 */
export class ToutiaoSubmission {
  /** A person publishes. From then on the page is only looked at. */
  isPersonPermitted = false
  /** Their permission went with the document that had it. */
  isSpent = false

  private readonly run: ToutiaoRun
  private readonly clickedSteps = new Set<string>()
  private previewClicked = false
  private hasLeftUnsent = false
  private isGuardMissing = false

  constructor(run: ToutiaoRun) {
    this.run = run
  }

  async clickNextStep(): Promise<void> {
    const { run, clickedSteps } = this
    const { browser } = run
    const input = { ...run.expected, blockedSteps: [...clickedSteps] }
    const target = await browser.command('submit-target', input)
    if (target.ready && target.step && !clickedSteps.has(target.step)) {
      // What may still fail does so before the permission is spent. The next poll tries again.
      if (!(await browser.prepareNativeInput())) return
      await permitPublishClick(run, { allowPreview: true })
      const expected = { ...input, expectedStep: target.step }
      if (await clickSubmitTarget(run, expected)) clickedSteps.add(target.step)
      return
    }
    if (clickedSteps.size > 0 || this.previewClicked) return
    if ((await browser.command('preview-target', input)).ready) {
      this.previewClicked = (await browser.clickCommand('preview-target', input)).clicked
    }
  }

  /** Once for all that a person clicks on their way to the post. */
  async permitPerson(): Promise<void> {
    if (this.isPersonPermitted) return
    await permitPublishClick(this.run, { allowPreview: true })
    this.isPersonPermitted = true
  }

  /** For an editor that a person has loaded anew. The guard may have to wait for the input slot. */
  async guardNewDocument(): Promise<void> {
    this.isGuardMissing = true
    const isSpent = !this.hasLeftUnsent
    const permission = { allowConfirm: true, allowPreview: true, singleUse: false, isSpent }
    if (!(await this.run.guard(permission))) return
    this.isSpent = isSpent
    this.isGuardMissing = this.hasLeftUnsent = false
  }

  /** Called while the editor's document is still there, though another is about to take its place. */
  noteDeparture({ isSubmitted }: { isSubmitted: boolean }): void {
    this.hasLeftUnsent = !isSubmitted && !this.isGuardMissing
  }
}
