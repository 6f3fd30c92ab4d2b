import type { AnyRun } from './adapter-run.ts'
import type { GuardFlags } from './common-commands.ts'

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
  private readonly run: AnyRun
  private readonly options: DocumentGuardOptions
  private leftAt = -Infinity

  constructor(run: AnyRun, options: DocumentGuardOptions = {}) {
    this.run = run
    this.options = options
  }

  /** An earlier document may have sent the draft, and nobody will ever know. */
  get isSpent(): boolean {
    return this.run.guardState === 'spent'
  }

  /** A person may be given their permission, or given it back. */
  get awaitsPermission(): boolean {
    return this.run.guardState === 'closed' && !this.isBeingLeft
  }

  /**
   * For a person who publishes, on every poll at which they may. They cross the submit boundary once for
   * all that they click on their way to the post, in whichever document.
   */
  async admitPerson(
    crossBoundary: () => Promise<void>,
    openGuard: () => Promise<boolean>,
  ): Promise<void> {
    const { run } = this
    // Once a click has passed, the post may be out.
    if (run.confirmed) return
    if (!run.hasGrant) await crossBoundary()
    if (this.awaitsPermission) await this.open(openGuard)
  }

  /**
   * The permission and somebody's way out of the editor may cross. A page that is loading misses it, and
   * the next poll gives it again.
   */
  async open(openGuard: () => Promise<boolean>): Promise<void> {
    const { run, leftAt } = this
    if (await openGuard()) run.guardState = 'open'
    if (this.leftAt !== leftAt) await this.withdraw()
  }

  /**
   * Called while the editor's document is still there, though another is about to take its place. A
   * person's permission ends before the last look, or a click after that would go unseen.
   */
  async leave(isSubmitted: () => Promise<boolean>): Promise<void> {
    const { run } = this
    this.leftAt = Date.now()
    if (!run.options.automatic) await this.withdraw()
    const isUnsent = !(await isSubmitted()) && run.isIntentKnown
    const mayStillPass = run.guardState === 'open' && !run.options.automatic
    if (isUnsent && !mayStillPass && !this.isSpent) run.guardState = 'closed'
  }

  /** Called on every poll, once the intent was read. Nothing here needs the input slot. */
  async follow(isLoadedAnew = this.run.intent?.isUnguarded === true): Promise<void> {
    const { run, options } = this
    if (!isLoadedAnew) {
      // The document has stayed after all, and nothing can have passed its closed guard.
      const isSettled = run.guardState === 'in-doubt' && !this.isBeingLeft && run.isIntentKnown
      if (isSettled) run.guardState = 'closed'
      return
    }
    if (run.confirmed && options.updatesPost) return run.page.leaveUnguarded()
    const mayBeSent = run.confirmed || run.guardState !== 'closed'
    run.guardState = mayBeSent && !options.updatesPost ? 'spent' : 'closed'
    this.leftAt = -Infinity
    await this.close({ awaitsEditor: true })
  }

  private get isBeingLeft(): boolean {
    return Date.now() - this.leftAt < LEAVING_MS
  }

  private async withdraw(): Promise<void> {
    const { run } = this
    if (run.guardState === 'open' && (await this.close())) run.guardState = 'in-doubt'
  }

  private close(flags: Pick<GuardFlags, 'awaitsEditor'> = {}): Promise<boolean> {
    const { run, options, isSpent } = this
    return run.guard({ ...options.expectations, ...flags, allowConfirm: false, isSpent })
  }
}
