/*
 * Follows the answers of the `ai` command and, once its writes have failed often enough, has the
 * service name the control and clicks that. A declaration made so is remembered by the document's
 * revision, and holds until that changes. A passed publish click restarts the count and may open
 * the way for platforms that declare in their publish dialog.
 */
import type { CommandAnswer } from '../commands/command-runner.ts'
import type { Advisor } from './advisor.ts'
import type { BoundEditor } from './bound-editor.ts'

const STAGE = 'locate-declaration'
/**
 * Failed writes, not reads, are counted: the first seven change nothing, and the eighth leads to a
 * click.
 */
const WRITE_MISSES = 8
const LIST_OPENING_MS = 300
const DECLARED = { available: true, verified: true }

/** Declares that AI had a hand in the article, where the `ai` command keeps failing to. */
export class DeclarationFallback {
  private readonly advisor: Advisor
  private readonly editor: BoundEditor
  private writeMisses = 0
  private declaredRevision: number | undefined
  private isPublishDialogOpen = false

  constructor(advisor: Advisor, editor: BoundEditor) {
    this.advisor = advisor
    this.editor = editor
  }

  async afterCommand(
    { write, declaration = 'ai' }: CommandAnswer,
    answer: CommandAnswer,
  ): Promise<CommandAnswer | undefined> {
    // Sohu has other declarations too, and the one for AI stands in for none of them.
    if (declaration !== 'ai') return undefined
    const { session, window } = this.advisor
    const { readsDeclarationFirst, declaresInPublishDialog } =
      window.controlled.definition.assisted ?? {}
    if (answer.verified === true) {
      this.writeMisses = 0
      return undefined
    }
    if (this.hasDeclared) return DECLARED
    const { isBound } = this.editor
    if (write !== true) {
      // Such a platform's run writes after a read has found the control, so the read is answered
      // as if it had; otherwise no write would follow.
      const invitesWrite = readsDeclarationFirst && isBound && session.canAttempt(STAGE)
      return invitesWrite && !answer.available ? { available: true, verified: false } : undefined
    }
    if (declaresInPublishDialog && !this.isPublishDialogOpen) return undefined
    // With a bound editor the first failed write is enough. If declaring fails, the count stays,
    // and the next failed write tries again.
    if (!isBound) this.writeMisses += 1
    return isBound || this.writeMisses >= WRITE_MISSES ? this.declare() : undefined
  }

  submitClicked({ isFixed }: { isFixed: boolean }): void {
    this.writeMisses = 0
    // Stays true once set; a later click that isn't fixed doesn't close the dialog again here.
    this.isPublishDialogOpen ||= isFixed
  }

  /** The click made here counts only where the platform's command finds no control to read. */
  async stands(): Promise<boolean> {
    const { available, verified } = await this.advisor.window.runner.run('ai', { write: false })
    return verified === true || (available !== true && this.hasDeclared)
  }

  private get hasDeclared(): boolean {
    return this.declaredRevision === this.advisor.window.controlled.document().revision
  }

  private async declare(): Promise<CommandAnswer | undefined> {
    const { advisor } = this
    const question = { expectedTitle: '', declareAI: true }
    const control = await advisor.askForNode(STAGE, question)
    if (!control || !(await advisor.clickPastOverlay(STAGE, control, question))) return undefined
    // Read before the pause, so that a page change during it makes `hasDeclared` false and no
    // success is answered.
    const { revision } = advisor.window.controlled.document()
    await advisor.pause(LIST_OPENING_MS)
    await advisor.inPage('choose-declaration')
    this.declaredRevision = revision
    this.writeMisses = 0
    control.recordPendingGraduation({ healedCommand: 'ai-declaration' })
    return this.hasDeclared ? DECLARED : undefined
  }
}
