import type { PublishingPlansSnapshot } from '#bridge/publishing-plans.ts'
import type { PublishingContext } from '../publishing-context.ts'
import {
  applyChange,
  loadGround,
  lookUpRequests,
  parsePlanRequest,
  plansSnapshot,
} from './operations/plan-operations.ts'
import type { PlanGround } from './operations/plan-changes.ts'
import { runDuePlan, type QueueTurn } from './scheduler/plan-scheduler.ts'
import { PlanSession, type PlanServices } from './plan-session.ts'

export interface PublishingPlansOptions extends Omit<PlanServices, 'now'> {
  /** False while an update that the service ordered waits for the host to fall idle. */
  startAllowed: () => boolean
  now?: () => number
}

/** The least time between two runs for one owner. */
const RUN_INTERVAL_MS = 60_000

/**
 * Periodic plans give the user's articles to groups of accounts on a rhythm. They only have the service
 * create ordinary tasks, and only while the owner's queue runs and is idle.
 */
export class PublishingPlans {
  private readonly services: PlanServices
  private readonly startAllowed: () => boolean
  /** These by the store's key. */
  private readonly flights = new Map<string, Promise<void>>()
  private readonly lastStarts = new Map<string, number>()
  private readonly grounds = new Map<string, PlanGround>()
  private operations = 0

  constructor({ store, manager, startAllowed, now = Date.now }: PublishingPlansOptions) {
    this.services = { store, manager, now }
    this.startAllowed = startAllowed
  }

  /** Answers the stored truth after the change. */
  async operation(context: PublishingContext, value: unknown): Promise<PublishingPlansSnapshot> {
    const session = this.open(context)
    const { action, fields } = parsePlanRequest(value)
    const key = this.services.store.key(context)
    this.operations += 1
    try {
      if (action === 'list') {
        await lookUpRequests(session)
        this.grounds.set(key, await loadGround(session))
      } else {
        const read = await applyChange(session, action, fields)
        this.lastStarts.delete(key)
        // The change is saved. While the service is away, what it told last is shown beside it.
        const ground = read ?? (await loadGround(session).catch(() => undefined))
        if (ground) this.grounds.set(key, ground)
      }
      return await plansSnapshot(session, this.grounds.get(key) ?? (await loadGround(session)))
    } finally {
      this.operations -= 1
    }
  }

  async tick(context: PublishingContext, turn: QueueTurn): Promise<void> {
    const session = this.open(context)
    turn.assertRunning()
    const key = this.services.store.key(context)
    if (!this.startAllowed()) return
    if (!this.flights.has(key) && this.isSpacedOut(key)) {
      this.lastStarts.set(key, this.services.now())
      const run = runDuePlan(session, turn).finally(() => this.flights.delete(key))
      this.flights.set(key, run)
    }
    await this.flights.get(key)
  }

  busy(): boolean {
    return this.operations > 0 || this.flights.size > 0
  }

  /** Completes when all is saved, and fails if any write was ever lost. */
  async drain(): Promise<void> {
    await Promise.allSettled(this.flights.values())
    await this.services.store.drain()
  }

  private open(context: PublishingContext): PlanSession {
    const session = new PlanSession(this.services, context)
    session.context.assertCurrent()
    return session
  }

  private isSpacedOut(key: string): boolean {
    const elapsedMs = this.services.now() - (this.lastStarts.get(key) ?? -Infinity)
    // A clock that was set back must not hold the plans until it has caught up.
    return elapsedMs >= RUN_INTERVAL_MS || elapsedMs < 0
  }
}
