import type { Recall } from '../core/response-body.ts'
import type { ClaimedTask } from './adapter-contract.ts'

export interface ServiceRequestOptions {
  method?: string
  /** Sent as JSON. */
  body?: unknown
  /** The attempt that the call belongs to. */
  deviceId?: string
  /** Makes the service carry a repeated write out once. */
  requestId?: string
  /** What it answers stands for the reply: see `RepeatedRequest`. */
  recall?: Recall
}

/** Asks the service below /api and answers its JSON. Fails only with coded errors. */
export type ServiceRequest = (path: string, options?: ServiceRequestOptions) => Promise<unknown>

/** For whom a piece of publishing work is done. The work keeps it for as long as it lasts. */
export interface PublishingContext {
  readonly ownerId: string
  /** The login of a console window, or one job of its queue. */
  readonly scopeId: string
  readonly apiBase: string
  readonly request: ServiceRequest
  /** Throws once the scope has ended. Every wait is followed by it. */
  readonly assertCurrent: () => void
  /** A person must confirm every post of this user. */
  readonly reviewRequired: boolean

  /** A job of the queue: the scope and the context of the login above it. */
  readonly parentScopeId?: string
  readonly receiptContext?: PublishingContext
  /** The task has begun to wait for a person or the platform; other accounts may go on. */
  readonly onExternalWait?: (taskId: string) => void
  /** Takes the account's daily slot for this attempt, or refuses. */
  readonly beforeAutomaticSubmit?: (task: ClaimedTask, attempt: number) => Promise<void>
}

/** The login behind a context: what has to outlive a job of the queue is bound to it. */
export function loginContext(context: PublishingContext): PublishingContext {
  return context.receiptContext ?? context
}
