/**
 * The request of one round, which makes its tasks exactly once. It is saved before it leaves, a lost
 * answer is looked up by its id, and a resend repeats the saved body under the same id.
 */
import { randomUUID } from 'node:crypto'
import { listOf, membersOf } from '../../../core/foreign-data.ts'
import { failureCodeOf } from '../../manager/failure-diagnostics.ts'
import { failureNote, isDefiniteRefusal } from './plan-refusals.ts'
import { isSameAccount, taskRows, type PlanTask } from '../plan-replies.ts'
import type { PlanSession } from '../plan-session.ts'
import {
  pause,
  PLAN_HISTORY_WINDOW,
  type EnqueueBody,
  type PendingRequest,
  type Plan,
  type PublishingPlanState,
} from '../plan.ts'
import { failChanged, failResultPending, isDistinct } from '../plan-values.ts'
import { isActive, nextSlot } from '../publishing-plans-policy.ts'

/** One turn of one plan. */
export interface PlanRun {
  session: PlanSession
  /** As it was read when the run began. */
  plan: Plan
  /** Fails once the queue was stopped. */
  assertRunning: () => void
}

export async function prepareRound(run: PlanRun, body: EnqueueBody): Promise<PendingRequest> {
  const { members, sourceUserId } = run.plan
  const requestId = randomUUID()
  const pending: PendingRequest = { requestId, phase: 'prepared', body, members, sourceUserId }
  await run.session.change((state) => {
    unchangedPlan(run, state, undefined).pending = pending
  })
  return pending
}

export async function sendRound(run: PlanRun, pending: PendingRequest): Promise<void> {
  const { session } = run
  const { context, services } = session
  const { requestId, body } = pending
  await session.change((state) => {
    unchangedPlan(run, state, requestId).pending = { ...pending, phase: 'sending' }
  })
  // No pause can be saved between the last look and the dispatch, nor does one wait for the answer.
  const { answer } = await services.store.inspect(context, (state) => {
    unchangedPlan(run, state, requestId)
    return { answer: session.ask('/desktop/publish-queue', { method: 'POST', body, requestId }) }
  })
  try {
    await applyReceipt(session, pending, await answer)
  } catch (error) {
    const code = failureCodeOf(error)
    if (isDefiniteRefusal(code)) await dropRefused(session, pending, code)
    throw error
  }
}

/** Asks whether the service has taken the request, and records the round if so. */
export async function reconcile(session: PlanSession, pending: PendingRequest): Promise<boolean> {
  const reply = await session.ask(`/publishing/requests/${encodeURIComponent(pending.requestId)}`)
  const { found, items } = membersOf(reply)
  if (found === false && Array.isArray(items) && items.length === 0) {
    if (await isForUnbound(session, pending))
      await dropRefused(session, pending, 'PLAN_ACCOUNT_CHANGED')
    return false
  }
  if (found !== true) failResultPending()
  await applyReceipt(session, pending, reply)
  return true
}

/** An account never comes back under a binding that has ended, so the service would refuse the request for good. */
async function isForUnbound(session: PlanSession, { members }: PendingRequest): Promise<boolean> {
  const rows = listOf(await session.ask('/platform-accounts')).map(membersOf)
  return members.some((member) =>
    rows.some(({ id, status }) => id === member.id && status === 'unbound'),
  )
}

/** The stored plan, if it is still the one that the run read, may run, and holds just this request. */
function unchangedPlan(
  { session, plan, assertRunning }: PlanRun,
  { plans }: PublishingPlanState,
  requestId: string | undefined,
): Plan {
  assertRunning()
  const stored = plans.find(({ id, version }) => id === plan.id && version === plan.version)
  if (!stored || !isActive(stored, session.services.now())) failChanged()
  return stored.pending?.requestId === requestId ? stored : failChanged()
}

async function applyReceipt(
  session: PlanSession,
  pending: PendingRequest,
  reply: unknown,
): Promise<void> {
  const { requestId } = pending
  const taskIds = createdTasks(reply, pending, session.context.ownerId).map(({ id }) => id)
  const created = taskIds.length
  await settle(session, pending, (plan) => {
    const at = session.timestamp()
    const round = { at, requestId, taskIds, created, skipped: targetCount(pending) - created }
    plan.history = [round, ...plan.history].slice(0, PLAN_HISTORY_WINDOW)
    plan.rounds += 1
    plan.nextAt = nextSlot(plan, Date.parse(at))
    plan.scanOffset = 0
    plan.message = `本轮已安排${created}个发布任务；发表结果请查看发布记录`
    plan.lastCheckedAt = at
  })
}

function dropRefused(session: PlanSession, pending: PendingRequest, code: string): Promise<void> {
  const { message, pausing } = failureNote(code)
  return settle(session, pending, (plan) => {
    plan.message = message
    if (pausing) pause(plan)
  })
}

/** Happens once, whoever learns the answer first, and also for a plan that was paused meanwhile. */
export function settle(
  session: PlanSession,
  { requestId }: PendingRequest,
  work: (plan: Plan) => void,
): Promise<void> {
  return session.change(({ plans }) => {
    const plan = plans.find(({ pending }) => pending?.requestId === requestId)
    if (!plan) return
    delete plan.pending
    work(plan)
  })
}

/** An answer with anything that the request did not ask for proves nothing. */
function createdTasks(reply: unknown, pending: PendingRequest, ownerId: string): PlanTask[] {
  const items = membersOf(reply).items
  if (!Array.isArray(items) || items.length > targetCount(pending)) failResultPending()
  const tasks = taskRows({ tasks: items }, ownerId)
  const wasAskedFor = (task: PlanTask) =>
    task.articleUserId === pending.sourceUserId &&
    pending.body.contentIds.includes(task.articleId) &&
    pending.members.some((one) => one.id === task.platformAccountId && isSameAccount(one, task))
  const targets = tasks.map((task) => `${task.articleId} ${task.platformAccountId}`)
  return isDistinct(targets) && tasks.every(wasAskedFor) ? tasks : failResultPending()
}

function targetCount({ body, members }: PendingRequest): number {
  return body.contentIds.length * members.length
}
