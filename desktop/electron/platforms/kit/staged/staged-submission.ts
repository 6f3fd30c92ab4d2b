import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import type { ListedResult } from '../listed-result.ts'
import { clickSubmitTarget } from '../submission.ts'
import { stagedPage, type StagedRules, type StagedRun } from './staged-platform.ts'

/** What the page's reason for offering no publish control means to the user. */
const LACKING_STAGES = new Map<string | undefined, PublishingStage>([
  ['cover', 'platform-fields'],
  ['ai', 'ai-declaration'],
  ['content', 'content-changed'],
])

interface SubmissionRules extends Pick<StagedRules, 'texts' | 'quietReview'> {
  /** Also an article without images needs a cover. */
  requiresCover?: boolean
}

/** Hears of each grant, and asks the page whether a click has completed the submission. */
type SubmissionWitness = Pick<ListedResult, 'noteGrant' | 'confirm'>

/**
 * The only way from a finished draft to a publish click. Each step that the page names crosses the
 * submit boundary by itself, behind a closed guard, and is permitted once.
 */
export class StagedSubmission {
  /** A step is permitted, and it is for a person to click it. */
  awaitsPerson = false

  private readonly run: StagedRun
  private readonly rules: SubmissionRules
  private readonly listed: SubmissionWitness
  private readonly permittedSteps = new Set<string>()

  constructor(run: StagedRun, rules: SubmissionRules, listed: SubmissionWitness) {
    this.run = run
    this.rules = rules
    this.listed = listed
  }

  async closeGuard(occasion: 'firstGuard' | 'secondGuard'): Promise<void> {
    if (!(await this.guard())) this.run.fail(['REVIEW_UNAVAILABLE', this.run.texts[occasion]])
  }

  /** Takes the next step, if the page offers one. Answers a stage when this poll should end with it. */
  async advance(): Promise<PublishingStage | undefined> {
    const { run, rules, permittedSteps } = this
    const { automatic } = run.options
    const probe = await stagedPage(run).command('submit-target', { nonce: run.nonce, probe: true })
    if (probe.error) run.fail([probe.error.code, probe.error.message])
    if (automatic && probe.reason === 'ambiguous') {
      run.fail(['SUBMIT_AMBIGUOUS', rules.texts.submitAmbiguous])
    }
    // It is never made again, so there is nothing to wait for.
    if (probe.missed) run.fail(['SUBMIT_TARGET_CHANGED', rules.texts.submitTargetUnavailable])

    const step = probe.ready ? probe.step : undefined
    if (step && !permittedSteps.has(step)) {
      // What may still fail does so before the permission is spent. The next poll tries again.
      if (automatic && !(await run.page.prepareNativeInput())) return undefined
      await this.permit(step)
      // Before the click: one whose outcome is unknown is never made again.
      permittedSteps.add(step)
      if (automatic) return this.click()
    }
    if (!automatic && rules.quietReview) {
      this.awaitsPerson = permittedSteps.size > 0
      return undefined
    }
    this.awaitsPerson = !automatic && Boolean(step)
    return run.confirmed ? undefined : LACKING_STAGES.get(probe.reason)
  }

  /** The platform has answered this step with a question, and the page's guard has forgotten it. */
  reopen(step: string): void {
    this.permittedSteps.delete(step)
  }

  private async permit(step: string): Promise<void> {
    const { run } = this
    await this.guard()
    if (typeof run.options.beforeSubmit !== 'function') {
      run.fail(['SUBMISSION_UNAVAILABLE', run.texts.submissionAuthRequired])
    }
    await run.options.beforeSubmit()
    this.listed.noteGrant()
    run.signal.throwIfAborted()
    if (!(await this.guard(step))) run.fail(['REVIEW_UNAVAILABLE', run.texts.finalGuard])
  }

  private async click(): Promise<PublishingStage> {
    const { run } = this
    const { nonce } = run
    if (!(await clickSubmitTarget(run, { nonce })))
      run.fail(['SUBMIT_TARGET_CHANGED', run.texts.submitTargetUnavailable])
    await this.listed.confirm({ nonce })
    return 'platform-review'
  }

  /** Without a step it withdraws whatever permission stands. */
  private guard(allowedStep?: string): Promise<boolean> {
    const { options, content } = this.run
    return this.run.guard({
      staged: true,
      automatic: options.automatic,
      requireCover: this.rules.requiresCover === true || content.images.length > 0,
      allowConfirm: allowedStep !== undefined,
      ...(allowedStep && { allowedStep }),
    })
  }
}
