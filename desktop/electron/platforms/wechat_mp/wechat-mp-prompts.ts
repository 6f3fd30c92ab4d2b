import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import { crossSubmitBoundary } from '../kit/submission.ts'
import type { PromptType } from './wechat-mp-commands.ts'
import type { WechatMpRun } from './wechat-mp-run.ts'
import { FAILURES } from './wechat-mp-texts.ts'

const MAX_SOURCE_ROUNDS = 2
const SOURCE_WAIT_MS = 20_000

/** Where a person answers, the run only says so. */
export const PERSONS_ANSWER = {
  'creation-source': 'ai-declaration',
  'wechat-declaration': 'account-action',
  'admin-scan': 'admin-scan',
} as const satisfies Record<PromptType, PublishingStage>

/** What WeChat may ask in place of its publication dialog, after the first publish click. */
export class WechatMpPrompts {
  private readonly run: WechatMpRun
  private readonly onResumed: () => void
  private sourceRounds = 0
  private declarationClicked = false

  /** `onResumed` hears that a prompt is answered, and the first click must be made again. */
  constructor(run: WechatMpRun, onResumed: () => void) {
    this.run = run
    this.onResumed = onResumed
  }

  /** Answers the stage of the prompt that the page shows, if it shows one. */
  async handle(): Promise<PublishingStage | undefined> {
    const { run } = this
    const prompt = await run.browser.command('confirmation-target', {
      nonce: run.nonce,
      probe: true,
    })
    if (prompt.resumed === true) this.onResumed()
    if (prompt.promptType === 'admin-scan') return 'admin-scan'
    if (prompt.promptType === 'creation-source' && !run.confirmed) {
      await this.declareSource()
      return 'ai-declaration'
    }
    if (prompt.promptType !== 'wechat-declaration') return undefined
    if (prompt.asksPerson) return PERSONS_ANSWER['wechat-declaration']
    if (run.options.automatic && prompt.ready && !this.declarationClicked) {
      await this.acknowledgeStatement()
    }
    return 'platform-declaration'
  }

  private async declareSource(): Promise<void> {
    const { run } = this
    run.stage('ai-declaration')
    this.sourceRounds += 1
    if (this.sourceRounds > MAX_SOURCE_ROUNDS) run.fail(FAILURES.sourceAskedAgain)
    const request = { nonce: run.nonce, write: true, declareAI: run.options.task.declareAI }
    const { resumed } = await run.wait(SOURCE_WAIT_MS, FAILURES.sourceNotDeclared, async () => {
      const source = await run.browser.command('creation-source', request)
      if (source.ambiguous) run.fail(FAILURES.severalSources)
      return source.verified === true && source
    })
    if (resumed !== true) run.fail(FAILURES.notResumed)
    this.onResumed()
  }

  /** The platform may take the agreement for the go-ahead, so it needs a grant like any step. */
  private async acknowledgeStatement(): Promise<void> {
    const { run } = this
    run.stage('platform-declaration')
    await crossSubmitBoundary(run)
    this.declarationClicked = true
    const { clicked } = await run.browser.clickCommand('confirmation-target', { nonce: run.nonce })
    if (!clicked) run.fail(FAILURES.statementChanged)
  }
}
