import { permitPublishClick } from '../kit/submission.ts'
import type { ToutiaoRun } from './toutiao-run.ts'

/**
 * The only way to a publish click. A publication may pass through a preview, the publish button, its
 * confirmation and the question about advertising before and after that. The page names the step that
 * is due; each is clicked once at most, and each but the preview behind a submit boundary of its own.
 */
export class ToutiaoSubmission {
  private readonly run: ToutiaoRun
  private readonly clickedSteps = new Set<string>()
  private previewClicked = false
  private personPermitted = false

  constructor(run: ToutiaoRun) {
    this.run = run
  }

  async clickNextStep(): Promise<void> {
    const { run, clickedSteps } = this
    const { browser } = run
    const input = { ...run.expected, blockedSteps: [...clickedSteps] }
    const target = await browser.command('submit-target', input)
    if (target.ready && target.step && !clickedSteps.has(target.step)) {
      await permitPublishClick(this.run, { allowPreview: true })
      const click = await browser.clickCommand('submit-target', input)
      if (click.clicked) clickedSteps.add(click.step ?? target.step)
      return
    }
    if (clickedSteps.size > 0 || this.previewClicked) return
    if ((await browser.command('preview-target', input)).ready) {
      this.previewClicked = (await browser.clickCommand('preview-target', input)).clicked
    }
  }

  /** Once for all of a person's clicks, which pass for as long as the article is unchanged. */
  async permitPerson(): Promise<void> {
    if (this.personPermitted) return
    await permitPublishClick(this.run, { allowPreview: true })
    this.personPermitted = true
  }
}
