import type { LiveAccount, PlanningSource } from '#bridge/publishing-plans.ts'
import type { PublishingManager } from '../manager/publishing-manager.ts'
import type { PublishingContext, ServiceRequestOptions } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'
import { liveAccounts, sourceContext, taskRows, type PlanTask } from './plan-replies.ts'
import { pause, type Plan, type PublishingPlanState } from './plan.ts'
import type { PublishingPlanStore } from './publishing-plan-store.ts'

export interface PlanServices {
  store: PublishingPlanStore
  manager: Pick<
    PublishingManager,
    'updateBlocked' | 'localAccounts' | 'accountBusy' | 'status' | 'isSought' | 'closeWindow'
  >
  now: () => number
}

export interface PlanNote {
  message: string
  pausing?: boolean
  scanOffset?: number
  loginFailureReview?: string
}

/** The store and the service as one login reaches them. Every step fails once it has ended. */
export class PlanSession {
  readonly services: PlanServices
  /** Its `assertCurrent` also fails while an update installs. */
  readonly context: PublishingContext

  constructor(services: PlanServices, login: PublishingContext) {
    this.services = services
    const assertCurrent = (): void => {
      login.assertCurrent()
      if (!services.manager.updateBlocked) return
      publishFail('UPDATE_INSTALLING', '客户端正在更新，请稍后再操作计划')
    }
    this.context = { ...login, assertCurrent }
  }

  timestamp(): string {
    return new Date(this.services.now()).toISOString()
  }

  async ask(path: string, options?: ServiceRequestOptions): Promise<unknown> {
    const reply = await this.context.request(path, options)
    this.context.assertCurrent()
    return reply
  }

  async accounts(): Promise<LiveAccount[]> {
    const reply = await this.ask('/platform-accounts')
    return liveAccounts(reply, await this.services.manager.localAccounts(this.context))
  }

  async source(): Promise<PlanningSource> {
    return sourceContext(await this.ask('/publishing/planning-context'), this.context.ownerId)
  }

  /** At least the tasks on the members' platforms. The service is free to ignore the filter. */
  async tasks({ members }: Plan): Promise<PlanTask[]> {
    const [only, another] = new Set(members.map(({ platformKey }) => platformKey))
    const query = only && !another ? `?platformKey=${encodeURIComponent(only)}` : ''
    return taskRows(await this.ask(`/desktop/publish-tasks${query}`), this.context.ownerId)
  }

  async read(): Promise<PublishingPlanState> {
    const state = await this.services.store.read(this.context)
    this.context.assertCurrent()
    return state
  }

  change(work: (state: PublishingPlanState) => void): Promise<void> {
    return this.services.store.change(this.context, work)
  }

  /** Changes the stored plan unless somebody has done so since this copy was read. */
  amend({ id, version }: Plan, work: (stored: Plan) => void): Promise<void> {
    return this.change(({ plans }) => {
      const stored = plans.find((plan) => plan.id === id && plan.version === version)
      if (stored) work(stored)
    })
  }

  /** Tells the user how the plan stands. */
  note(plan: Plan, { pausing, ...noted }: PlanNote): Promise<void> {
    return this.amend(plan, (stored) => {
      Object.assign(stored, noted, { lastCheckedAt: this.timestamp() })
      if (pausing) pause(stored)
    })
  }
}
