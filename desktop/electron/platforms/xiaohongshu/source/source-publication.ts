import type { Receipt } from '../../../publishing/adapter-contract.ts'
import { contentMatches, noteDeclaring } from '../../kit/draft-steps.ts'
import { DocumentGuard } from '../../kit/document-guard.ts'
import { confirmIntent, readPublicPage, waitForReceipt } from '../../kit/result-steps.ts'
import { clickSubmitTarget, crossSubmitBoundary, permitPublishClick } from '../../kit/submission.ts'
import { publicXiaohongshuUrl } from '../xiaohongshu-addresses.ts'
import type { XiaohongshuRun } from '../xiaohongshu-run.ts'
import { FAILURES, FOREIGN_NOTE } from '../xiaohongshu-texts.ts'
import { sanitizeXiaohongshuAiDiagnostics } from './declaration/ai-diagnostics.ts'

const CONTROL_LIMIT_MS = 10_000

/**
 * The older path, for a draft without bound images: the source editor's own publish button, and the
 * public page to which that click has led.
 */
export class SourcePublication {
  private readonly run: XiaohongshuRun
  private readonly onContentChanged: () => void
  private readonly document: DocumentGuard
  private readonly clickedSteps: string[] = []
  private declarationTried = false
  private undeclaredSince: number | undefined
  private resultOpened = false

  constructor(run: XiaohongshuRun, onContentChanged: () => void) {
    this.run = run
    this.onContentChanged = onContentChanged
    this.document = new DocumentGuard(run)
  }

  publish(): Promise<Receipt> {
    return waitForReceipt(this.run, () => this.poll())
  }

  private async poll(): Promise<Receipt | undefined> {
    const { run, document } = this
    const shown = publicXiaohongshuUrl(run.browser.url())
    if (shown) return readPublicPage(run, shown, FOREIGN_NOTE)

    await confirmIntent(run)
    await document.follow()
    const matches = await contentMatches(run)
    const declared = await this.declare()
    if (run.options.automatic) {
      await this.clickNextStep()
      await this.openResult()
    } else if (matches && declared) {
      await document.admitPerson(
        () => crossSubmitBoundary(run),
        () => run.guard({ allowConfirm: true, singleUse: false }),
      )
    }

    if (run.confirmed) {
      run.stage('result-link')
    } else if (matches && !document.isSpent) {
      run.stage(declared ? 'platform-review' : 'ai-declaration')
    } else {
      run.stage('content-changed')
      this.onContentChanged()
    }
    return undefined
  }

  /** Whether the draft declares what the task asks for. One write is tried, and only a read counts. */
  private async declare(): Promise<boolean> {
    const { run } = this
    if (!run.options.task.declareAI) return true
    const { available, verified } = await run.browser.command('ai', { write: false })
    if (verified === true) return true
    if (!available) return this.awaitDeclaration()
    if (this.declarationTried) return false

    this.declarationTried = true
    noteDeclaring(run)
    try {
      logDeclaration(await run.browser.command('ai', { write: true }))
    } catch (error) {
      const told: unknown = Reflect.get(Object(error), 'xiaohongshuAiDiagnostics')
      logDeclaration(told ?? { stage: 'command-failed', attempted: true })
      throw error
    }
    return false
  }

  /** The page may still be drawing the control. Without any, only a person could decide what to do. */
  private awaitDeclaration(): false {
    const { run } = this
    this.undeclaredSince ??= run.now()
    const isMissing = run.now() - this.undeclaredSince >= CONTROL_LIMIT_MS
    if (run.options.automatic && isMissing) run.fail(FAILURES.noDeclaration)
    return false
  }

  /** "发布" and "确认发布" are each clicked once at most, and each under a permission of its own. */
  private async clickNextStep(): Promise<void> {
    const { browser, expected } = this.run
    const input = { ...expected, blockedSteps: [...this.clickedSteps] }
    const target = await browser.command('submit-target', input)
    if (!target.ready || this.clickedSteps.includes(target.step ?? '')) return
    // What may still fail does so before the permission is spent. The next poll tries again.
    if (!(await browser.prepareNativeInput())) return
    await permitPublishClick(this.run)
    if (await clickSubmitTarget(this.run, input)) this.clickedSteps.push(target.step ?? '')
  }

  private async openResult(): Promise<void> {
    const { run } = this
    if (!run.confirmed || this.resultOpened) return
    this.resultOpened = (await run.browser.clickCommand('result-target', run.spec)).clicked
  }
}

function logDeclaration(outcome: unknown): void {
  const line = JSON.stringify(sanitizeXiaohongshuAiDiagnostics(outcome))
  console.info(`[VYR_XHS_AI_DECLARATION] ${line}`)
}
