import type { AnyRun } from './adapter-run.ts'
import type { GuardFlags } from './common-commands.ts'
import { isIntentKnown } from './result-steps.ts'

/** A page that is being left answers as before until its successor comes. */
const LEAVING_MS = 3000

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
  /** The guard of the document on screen lets a click pass. */
  isOpen = false
  /** Nobody knows whether an earlier document has sent the draft. Later ones know no more. */
  isSpent = false

  private readonly run: AnyRun
  private readonly options: DocumentGuardOptions
  /** Since the page has told that nothing was sent, a click may have passed. */
  private mayHaveSent = false
  private leftAt = -Infinity

  constructor(run: AnyRun, options: DocumentGuardOptions = {}) {
    this.run = run
    this.options = options
  }

  /** A person may be given their permission, or given it back. */
  get awaitsPermission(): boolean {
    const { isOpen, isSpent, mayHaveSent, isBeingLeft } = this
    return !isOpen && !isSpent && !mayHaveSent && !isBeingLeft
  }

  /**
   * The permission and somebody's way out of the editor may cross. A page that is loading misses it, and
   * the next poll gives it again.
   */
  async open(grant: () => Promise<boolean>): Promise<void> {
    const { leftAt } = this
    this.isOpen = await grant()
    this.mayHaveSent ||= this.isOpen
    if (this.leftAt !== leftAt) await this.withdraw()
  }

  /**
   * Called while the editor's document is still there, though another is about to take its place. A
   * person's permission ends before the last look, or a click after that would go unseen.
   */
  async leave(isSubmitted: () => Promise<boolean>): Promise<void> {
    this.leftAt = Date.now()
    const isByHand = !this.run.options.automatic
    if (isByHand) await this.withdraw()
    const isUnsent = !(await isSubmitted()) && isIntentKnown(this.run)
    if (isUnsent && !(isByHand && this.isOpen)) this.isOpen = this.mayHaveSent = false
  }

  /** Called on every poll, once the intent was read. It needs no input slot. */
  async follow(isLoadedAnew = this.run.intent.isUnguarded === true): Promise<void> {
    const { run, options, isBeingLeft } = this
    if (!isLoadedAnew) {
      // It has stayed after all, and nothing can have passed its closed guard.
      if (!isBeingLeft && !this.isOpen && isIntentKnown(run)) this.mayHaveSent = false
      return
    }
    if (run.confirmed && options.updatesPost) return run.page.leaveUnguarded()
    this.isSpent ||= !options.updatesPost && (run.confirmed || this.mayHaveSent)
    this.isOpen = this.mayHaveSent = false
    this.leftAt = -Infinity
    await this.close({ awaitsEditor: true })
  }

  private get isBeingLeft(): boolean {
    return Date.now() - this.leftAt < LEAVING_MS
  }

  private async withdraw(): Promise<void> {
    if (this.isOpen) this.isOpen = !(await this.close())
  }

  private close(flags: Pick<GuardFlags, 'awaitsEditor'> = {}): Promise<boolean> {
    const { run, options, isSpent } = this
    return run.guard({ ...options.expectations, ...flags, allowConfirm: false, isSpent })
  }
}
