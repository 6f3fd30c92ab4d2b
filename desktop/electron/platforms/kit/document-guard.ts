import type { AnyRun } from './adapter-run.ts'
import { isIntentKnown } from './result-steps.ts'

export interface DocumentGuardOptions {
  /** What the guard gets besides the expected content. */
  expectations?: object
  /** A draft that is published again only updates its post, so it can't go out twice. */
  updatesPost?: boolean
}

/**
 * Follows the guard through the documents of a run. Whoever loads the editor anew finds the draft in it
 * again, and it must not go out unseen there, let alone a second time.
 */
export class DocumentGuard {
  /** The guard of the document on screen lets a person's click pass. */
  isOpen = false
  /** Nobody knows whether an earlier document has sent the draft, so the person can't publish it here. */
  isSpent = false

  private readonly run: AnyRun
  private readonly options: DocumentGuardOptions
  private hasLeftUnsent = false

  constructor(run: AnyRun, options: DocumentGuardOptions = {}) {
    this.run = run
    this.options = options
  }

  /** Called while the editor's document is still there, though another is about to take its place. */
  noteDeparture({ isSubmitted }: { isSubmitted: boolean }): void {
    this.hasLeftUnsent = !isSubmitted && isIntentKnown(this.run)
  }

  /** Called on every poll, once the intent was read. It needs no input slot. */
  async follow(): Promise<void> {
    const { run } = this
    const { expectations, updatesPost } = this.options
    const { nonce, isUnguarded } = run.intent
    if (!isUnguarded) {
      // The document has stayed after all, and a later click in it may go unseen.
      if (nonce !== undefined) this.hasLeftUnsent = false
      return
    }
    if (run.confirmed && updatesPost) return
    const mayHaveSent = run.confirmed || (this.isOpen && !this.hasLeftUnsent)
    if (mayHaveSent && !updatesPost) this.isSpent = true
    this.isOpen = this.hasLeftUnsent = false
    const { isSpent } = this
    await run.guard({ ...expectations, allowConfirm: false, isSpent, awaitsEditor: true })
  }
}
