import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import type { Road } from '../kit/run-adapter.ts'
import { PUBLIC_HOSTS, publicCtripUrl } from './ctrip-addresses.ts'
import { CtripDraft } from './ctrip-draft-steps.ts'
import type { CtripRun } from './ctrip-run.ts'
import { FAILURES } from './ctrip-texts.ts'

/** Writes the note and keeps reporting what the editor holds. It has no way to a publish click. */
export class CtripDiagnosisRoad implements Road<never> {
  readonly keepsGuardOnFailure = true

  private readonly run: CtripRun
  private readonly draft: CtripDraft

  constructor(run: CtripRun) {
    this.run = run
    this.draft = new CtripDraft(run)
  }

  async publish(): Promise<never> {
    const { run } = this
    await this.draft.prepare()
    await run.poll(run.timing.timeoutMs, async () => run.stage(await this.readStage()))
    return run.fail(FAILURES.diagnosed)
  }

  async allowNavigation(address: string): Promise<boolean> {
    return !PUBLIC_HOSTS.includes(new URL(address).hostname)
  }

  explain(failure: unknown): void {
    this.draft.explain(failure)
  }

  private async readStage(): Promise<PublishingStage> {
    const { run } = this
    if (publicCtripUrl(run.browser.url())) run.fail(FAILURES.postInDiagnosis)
    const { ready, matches, location } = await this.draft.check()
    if (!ready || !(await this.keepGuardClosed())) return 'opening'
    if (!matches) return 'content-changed'
    return location && !(await this.draft.isDeclared()) ? 'ai-declaration' : 'platform-fields'
  }

  /** A draft that was saved and opened again is a new document, without a guard. */
  private async keepGuardClosed(): Promise<boolean> {
    const { run } = this
    const closed = { ...run.expected, singleUse: run.options.automatic, allowConfirm: false }
    const { installed, ready } = await run.browser.command('guard', closed)
    if (!installed && ready !== false) run.fail(FAILURES.guardLost)
    return installed === true
  }
}
