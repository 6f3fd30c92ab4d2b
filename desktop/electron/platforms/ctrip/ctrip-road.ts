import type { Receipt } from '../../publishing/adapter-contract.ts'
import { ListedResult } from '../kit/listed-result.ts'
import { pinArticle, readPublicPage, waitForReceipt } from '../kit/result-steps.ts'
import type { Road } from '../kit/run-adapter.ts'
import { Submission } from '../kit/submission.ts'
import {
  CTRIP_LIST,
  isCtripEditor,
  isCtripList,
  PUBLIC_HOSTS,
  publicCtripUrl,
} from './ctrip-addresses.ts'
import { CtripDraft } from './ctrip-draft-steps.ts'
import { CTRIP_RECHECK } from './ctrip-recheck.ts'
import type { CtripRun } from './ctrip-run.ts'
import { FOREIGN_POST } from './ctrip-texts.ts'
import { fillArticleFields } from './ctrip-typing.ts'

const PLACE_SEARCH_MS = 5000

/**
 * A note is published only while the form reads back the article's date and place. The platform then
 * shows its list of notes, or a panel with a link.
 */
export class CtripRoad implements Road {
  readonly keepsGuardOnFailure = true

  private readonly run: CtripRun
  private readonly draft: CtripDraft
  private readonly listed: ListedResult
  private readonly submission: Submission
  private readonly expectations: { singleUse: boolean; blockedSteps?: string[] }
  private resultOpened = false

  constructor(run: CtripRun) {
    this.run = run
    this.draft = new CtripDraft(run)
    this.listed = new ListedResult(run, CTRIP_RECHECK)
    this.expectations = { singleUse: run.options.automatic }
    this.submission = new Submission(run, {
      singleUse: true,
      expectations: this.expectations,
      onGranted: () => this.listed.noteGrant(),
    })
  }

  async publish(): Promise<Receipt> {
    const { run } = this
    await this.draft.prepare()
    run.stage('writing')
    await fillArticleFields(run)
    // Its search takes a moment. A person is asked only for what that doesn't find.
    await run.poll(PLACE_SEARCH_MS, async () => {
      const { ready, poiVerified, matchCount = 0 } = await this.pickPlace()
      return ready || poiVerified || matchCount > 1
    })
    return waitForReceipt(run, () => this.poll())
  }

  async allowNavigation(address: string): Promise<boolean> {
    await this.submission.document.leave(() => this.listed.confirm())
    if (!PUBLIC_HOSTS.includes(new URL(address).hostname)) return true
    if (!(await pinArticle(this.run, publicCtripUrl(address)))) return false
    this.run.stage('verifying')
    return true
  }

  explain(failure: unknown): void {
    this.draft.explain(failure)
  }

  private async poll(): Promise<Receipt | undefined> {
    const { run } = this
    const shown = publicCtripUrl(run.browser.url())
    if (shown) return readPublicPage(run, shown, FOREIGN_POST, CTRIP_LIST)
    const isSubmitted = await this.listed.confirm()
    if (isCtripEditor(run.browser.url())) await this.submission.document.follow()
    if (isSubmitted) return this.followResult()
    await this.submission.proceed(await this.completeForm())
    return undefined
  }

  private async completeForm() {
    if ((await this.draft.check()).matches !== true) return 'content-changed'
    const { ready } = await this.pickPlace()
    const isComplete = ready && (await this.draft.isDeclared())
    return isComplete ? 'platform-review' : 'platform-fields'
  }

  /** Picks the search result that is the article's place, if there is exactly one. */
  private async pickPlace() {
    const { browser } = this.run
    const fields = await browser.command('fields', { write: false })
    if (!fields.poiVerified && fields.matchCount === 1) {
      await browser.command('fields', { write: true })
    }
    return fields
  }

  private async followResult(): Promise<Receipt | undefined> {
    const { run } = this
    const { browser } = run
    run.stage('result-link')
    if (isCtripList(browser.url())) return this.listed.read()
    if (this.resultOpened || (await this.listed.goToList())) return undefined
    if ((await browser.command('result-target')).ready) {
      this.resultOpened = (await browser.clickCommand('result-target')).clicked
    } else {
      await this.confirmIfAsked()
    }
    return undefined
  }

  /** The click that has passed may only have brought up a confirmation, over the button that it hit. */
  private async confirmIfAsked(): Promise<void> {
    const { run, expectations } = this
    if (!run.options.automatic || (await this.draft.check()).matches !== true) return
    expectations.blockedSteps = ['publish']
    const target = await run.browser.command('submit-target', { ...run.expected, ...expectations })
    // Any other control, such as the retry of a dialog about a lost answer, might publish a second note.
    if (target.ready && target.step === 'confirm') await this.submission.advance()
  }
}
