import type { EngineKey } from '#bridge/platforms.ts'
import { after } from '../../core/timers.ts'
import type { EngineContext, EngineLogins } from './engine-login-types.ts'

type Logins = Pick<EngineLogins, 'autoCheckAllowed' | 'cached' | 'start'>

/** The automatic checks of one owner in one login scope. */
interface Round {
  context: EngineContext
  readonly pending: Set<EngineKey>
  readonly finished: Set<EngineKey>
  /** Set from the arming of a pass until that pass has ended. */
  stopTimer?: () => void
}

/** Checks each saved login once in a login scope, one hidden window at a time. */
export class MonitorAutoCheck {
  private readonly logins: Logins
  private readonly retryMs: number
  private readonly rounds = new Map<string, Round>()
  private runningPasses = 0

  constructor(logins: Logins, retryMs = 2500) {
    this.logins = logins
    this.retryMs = retryMs
  }

  schedule(context: EngineContext, engines: readonly EngineKey[]): void {
    if (!this.logins.autoCheckAllowed) return
    let round = this.rounds.get(context.ownerId)
    if (round?.context.scopeId !== context.scopeId) {
      if (round) this.stop(round)
      round = { context, pending: new Set(), finished: new Set() }
      this.rounds.set(context.ownerId, round)
    }
    round.context = context
    for (const engine of engines) {
      if (!round.finished.has(engine)) round.pending.add(engine)
    }
    this.wake(round, 0)
  }

  busy(): boolean {
    return this.runningPasses > 0
  }

  detach(scopeId: string): void {
    for (const round of this.rounds.values()) {
      if (round.context.scopeId === scopeId) this.stop(round)
    }
  }

  dispose(): void {
    for (const round of this.rounds.values()) this.stop(round)
  }

  private isCurrent(round: Round): boolean {
    return this.rounds.get(round.context.ownerId) === round
  }

  private stop(round: Round): void {
    round.stopTimer?.()
    if (this.isCurrent(round)) this.rounds.delete(round.context.ownerId)
  }

  private wake(round: Round, delayMs: number): void {
    if (!this.isCurrent(round) || round.stopTimer || round.pending.size === 0) return
    round.stopTimer = after(delayMs, () => void this.pass(round))
  }

  private async pass(round: Round): Promise<void> {
    this.runningPasses += 1
    try {
      for (const engine of round.pending) {
        if (this.isCurrent(round)) await this.check(round, engine)
      }
    } catch {
      this.stop(round)
    }
    this.runningPasses -= 1
    round.stopTimer = undefined
    this.wake(round, this.retryMs)
  }

  /** An engine that is in use stays pending. One that the user has opened meanwhile needs no check. */
  private async check({ context, pending, finished }: Round, engine: EngineKey): Promise<void> {
    const { logins } = this
    context.assertCurrent()
    const isKnown = logins.cached(context, engine) !== undefined
    if (!isKnown && !logins.autoCheckAllowed?.(context, engine)) return
    pending.delete(engine)
    finished.add(engine)
    if (!isKnown) await logins.start(context, engine, { check: true })
  }
}
