import { DocumentGuard } from '../kit/document-guard.ts'
import { clickSubmitTarget, crossSubmitBoundary, permitPublishClick } from '../kit/submission.ts'
import type { ToutiaoRun } from './toutiao-run.ts'

/**
 * The only way to a publish click. A publication may pass through a preview, the publish button, its
 * confirmation and the question about advertising before and after that. The page names the step that
 * is due; each is clicked once at most, and each but the preview behind a submit boundary of its own.
 */
export class ToutiaoSubmission {
  readonly document: DocumentGuard

  private readonly run: ToutiaoRun
  private readonly clickedSteps = new Set<string>()
  private previewClicked = false

  constructor(run: ToutiaoRun) {
    this.run = run
    const { automatic } = run.options
    const expectations = { allowPreview: automatic, singleUse: automatic }
    this.document = new DocumentGuard(run, { expectations })
  }

  /** A person publishes. From then on the page is only looked at. */
  get isPersonPermitted(): boolean {
    return this.run.hasGrant && !this.run.options.automatic
  }

  permitPerson(): Promise<void> {
    const { run, document } = this
    return document.admitPerson(
      () => crossSubmitBoundary(run),
      () => run.guard({ allowConfirm: true, allowPreview: true, singleUse: false }),
    )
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
}
