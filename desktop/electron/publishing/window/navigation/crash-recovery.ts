import type { RuntimeContext } from '../../adapter-contract.ts'
import type { CommandAnswer } from '../commands/command-runner.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { PersonWatch } from '../input/person-watch.ts'
import type { NavigationGate } from './navigation-gate.ts'

/** How long a page may take to let its guard judge a press. */
const REACTION_MS = 1000

export interface CrashRecoveryOptions {
  controlled: ControlledWindow
  context: RuntimeContext | undefined
  gate: NavigationGate
  person: PersonWatch
}

/**
 * Loads a page that has crashed under a person who was about to publish in it, so that they can go on.
 * What they have done there has gone with the page. So it does that only when nothing can have been sent;
 * in any other case the run fails with its page, and the post is looked for.
 */
export class CrashRecovery {
  private readonly options: CrashRecoveryOptions
  /** The page's last word on the clicks that have passed its guard. */
  private lastIntent: { answer: CommandAnswer; askedAt: number } | undefined

  constructor(options: CrashRecoveryOptions) {
    this.options = options
    const { page } = options.controlled
    page.on('did-navigate', () => (this.lastIntent = undefined))
    page.on('render-process-gone', () => {
      if (this.isUnsent()) void this.recover()
    })
  }

  noteIntent(answer: CommandAnswer, askedAt: number): void {
    if (!answer.loading && !answer.login) this.lastIntent = { answer, askedAt }
  }

  private isUnsent(): boolean {
    const { controlled, context, person } = this.options
    const { answer, askedAt = 0 } = this.lastIntent ?? {}
    return (
      answer !== undefined &&
      !answer.nonce &&
      !answer.isUnguarded &&
      person.pressedAt + REACTION_MS < askedAt &&
      context?.automatic === false &&
      context.isPersonAtDraft?.() === true &&
      !controlled.isRetained &&
      controlled.definition.guardsReloadedEditor === true
    )
  }

  private async recover(): Promise<void> {
    const { controlled, gate } = this.options
    const { address, definition } = controlled
    // The run hears of it as of any other way out of the editor, and asks what was sent until then.
    await controlled
      .revive(async () => {
        await definition.beforeNavigate?.(address)
        await gate.load(address)
      })
      // The next command fails, and says why.
      .catch(() => {})
  }
}
