import { after } from '../../core/timers.ts'
import type { BackgroundVerifier } from '../manager/manager-contract.ts'
import type { PublishingContext } from '../publishing-context.ts'

export interface PolledLogin {
  readonly context: PublishingContext
  /** Aborts when the login is let go of. */
  readonly signal: AbortSignal
  /** Asked after every wait. */
  isCurrent(): boolean
}

export interface LoginPollsOptions {
  /** From the end of one poll to the next. Zero: there are none. */
  pollMs: number
  firstPollMs: number
  isBlocked: () => boolean
  /** May answer another delay for the next poll. Its failure is nobody's concern: that tries again. */
  poll: (login: PolledLogin) => Promise<number | void>
}

interface Session extends PolledLogin {
  ended: AbortController
  /** Set only between two polls. */
  cancelTimer?: () => void
}

/** Repeats a piece of work for the latest login of each user, one poll at a time. */
export class LoginPolls implements BackgroundVerifier {
  private readonly options: LoginPollsOptions
  private readonly sessions = new Map<string, Session>()
  private disposed = false

  constructor(options: LoginPollsOptions) {
    this.options = options
  }

  attach(context: PublishingContext): void {
    const { pollMs, firstPollMs, isBlocked } = this.options
    if (this.disposed || isBlocked() || pollMs === 0) return
    const earlier = this.sessions.get(context.ownerId)
    if (earlier?.context.scopeId === context.scopeId) return
    if (earlier) this.end(earlier)
    const ended = new AbortController()
    const isCurrent = () => !ended.signal.aborted && !isBlocked() && isSignedIn(context)
    const session = { context, ended, signal: ended.signal, isCurrent }
    this.sessions.set(context.ownerId, session)
    this.arm(session, firstPollMs)
  }

  /** Whoever waits for the next poll has it now. */
  wake(): void {
    for (const session of this.sessions.values()) {
      if (!session.cancelTimer) continue
      session.cancelTimer()
      void this.poll(session)
    }
  }

  detach(scopeId: string): void {
    for (const session of this.sessions.values()) {
      if (session.context.scopeId === scopeId) this.end(session)
    }
  }

  stop(): void {
    for (const session of this.sessions.values()) this.end(session)
  }

  dispose(): void {
    this.disposed = true
    this.stop()
  }

  private arm(session: Session, delayMs: number): void {
    if (session.isCurrent()) session.cancelTimer = after(delayMs, () => void this.poll(session))
    else this.end(session)
  }

  private async poll(session: Session): Promise<void> {
    session.cancelTimer = undefined
    const polling = session.isCurrent() ? this.options.poll(session) : undefined
    this.arm(session, (await polling?.catch(() => {})) ?? this.options.pollMs)
  }

  private end(session: Session): void {
    const { ownerId } = session.context
    if (this.sessions.get(ownerId) === session) this.sessions.delete(ownerId)
    session.cancelTimer?.()
    session.ended.abort()
  }
}

function isSignedIn(context: PublishingContext): boolean {
  try {
    context.assertCurrent()
    return true
  } catch {
    return false
  }
}
