import type { Receipt } from '../../publishing/adapter-contract.ts'
import { marksOf } from '../../publishing/publishing-error.ts'
import { contentMatches } from '../kit/draft-steps.ts'
import { ListedResult } from '../kit/listed-result.ts'
import {
  observePinnedArticle,
  pinArticle,
  probeRequest,
  readPublicPage,
  waitForReceipt,
} from '../kit/result-steps.ts'
import type { Observation, Road } from '../kit/run-adapter.ts'
import { Submission } from '../kit/submission.ts'
import { isAmongArticles, isNeteaseList, publicNeteaseUrl } from './netease-addresses.ts'
import { prepareNeteaseDraft } from './netease-draft-steps.ts'
import { EditorOpening } from './netease-opening.ts'
import { NETEASE_RECHECK } from './netease-recheck.ts'
import type { NeteaseRun } from './netease-run.ts'
import { FAILURES, FOREIGN_POST } from './netease-texts.ts'
import { probeNeteasePublic } from './netease-window.ts'

export interface NeteaseRoadOptions {
  probePublic?: typeof probeNeteasePublic
  /** How long a page whose scripts have failed may stay blank before it is reloaded. */
  startupBlankMs?: number
}

/** A publication mostly leads to the list of posts, where it waits for its review; at times to a link. */
export class NeteaseRoad implements Road {
  private readonly run: NeteaseRun
  private readonly probePublic: typeof probeNeteasePublic
  private readonly opening: EditorOpening
  private readonly listed: ListedResult
  private readonly submission: Submission
  private resultOpened = false
  private rejectionObserved = false

  constructor(run: NeteaseRun, options: NeteaseRoadOptions) {
    this.run = run
    this.probePublic = options.probePublic ?? probeNeteasePublic
    this.opening = new EditorOpening(run, options.startupBlankMs)
    this.listed = new ListedResult(run, NETEASE_RECHECK)
    this.submission = new Submission(run, { onGranted: () => this.listed.noteGrant() })
  }

  async publish(): Promise<Receipt> {
    await prepareNeteaseDraft(this.run, await this.opening.open())
    return waitForReceipt(this.run, () => this.poll())
  }

  async allowNavigation(address: string): Promise<boolean> {
    await this.listed.confirm()
    return !isAmongArticles(new URL(address)) || pinArticle(this.run, publicNeteaseUrl(address))
  }

  explain(failure: unknown): void {
    const marks = marksOf(failure)
    const { recoveryAttempts } = this.opening
    if (recoveryAttempts > 0) marks.diagnostic = { ...marks.diagnostic, recoveryAttempts }
    // The follow-up settles the task as rejected.
    if (this.rejectionObserved) marks.receiptFollowup = true
  }

  observation(): Observation | undefined {
    const probe = (url: string) => this.probePublic(probeRequest(this.run, url))
    return observePinnedArticle(this.run, publicNeteaseUrl, probe)
  }

  private async poll(): Promise<Receipt | undefined> {
    const { run } = this
    const { browser } = run
    const shown = publicNeteaseUrl(browser.url())
    if (shown) return readPublicPage(run, shown, FOREIGN_POST)
    if (await this.listed.confirm()) {
      run.stage('result-link')
      await this.readResultLink()
      if (isNeteaseList(browser.url())) return this.readList()
      if (await this.openResult()) return undefined
      const receipt = await this.probeResult()
      if (receipt) return receipt
    }
    // Also after a click has passed: it may have brought up a dialog that asks once more.
    await this.submit()
    return undefined
  }

  private async readResultLink(): Promise<void> {
    const { run } = this
    if (run.resultUrl) return
    pinArticle(run, publicNeteaseUrl((await run.browser.command('result-link')).url ?? ''))
  }

  private async readList(): Promise<Receipt | undefined> {
    try {
      return await this.listed.read()
    } catch (error) {
      if (marksOf(error).code !== 'NE_RECHECK_REJECTED') throw error
      this.rejectionObserved = true
      return this.run.fail(['PUBLICATION_UNCONFIRMED', this.run.texts.publicationUnconfirmed])
    }
  }

  private async openResult(): Promise<boolean> {
    const { run } = this
    if (this.resultOpened || !(await run.browser.command('result-target')).ready) return false
    const { clicked } = await run.browser.clickCommand('result-target')
    if (!clicked) run.fail(FAILURES.resultLinkChanged)
    this.resultOpened = true
    return true
  }

  private async probeResult(): Promise<Receipt | undefined> {
    const { run } = this
    const url = run.resultUrl
    if (!url || this.resultOpened) return undefined
    const answer = await this.probePublic(probeRequest(run, url, run.signal))
    return answer ? run.receipt(url) : undefined
  }

  private async submit(): Promise<void> {
    const { run } = this
    const stage = await this.draftStage()
    if (!run.confirmed) run.stage(stage)
    if (stage === 'platform-review') await this.submission.advance()
  }

  private async draftStage() {
    const { browser, options } = this.run
    if (!(await contentMatches(this.run))) return 'content-changed'
    if (!(await browser.command('fields', { write: false })).ready) return 'platform-fields'
    const declared =
      !options.task.declareAI || (await browser.command('ai', { write: false })).verified === true
    return declared ? 'platform-review' : 'ai-declaration'
  }
}
