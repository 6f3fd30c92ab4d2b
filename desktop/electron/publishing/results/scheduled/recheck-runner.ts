import { isRecord } from '#bridge/shapes.ts'
import { listOf, membersOf } from '../../../core/foreign-data.ts'
import type { PublishingManager } from '../../manager/publishing-manager.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { LoginPolls, type PolledLogin } from '../login-polls.ts'
import { RECHECK_OUTCOME_BY_KIND, type RecheckEnding } from './recheck-outcomes.ts'

const POLL_MS = 60_000
const RECHECKS = '/desktop/publish-rechecks'
const DEFERRED: RecheckEnding = { kind: 'deferred' }

export interface DueRecheck {
  id: string
  taskId: string
}

export interface RecheckPorts {
  /** Whether this computer has the task's record and a login that looks usable. Opens no window. */
  readiness: (context: PublishingContext, item: DueRecheck) => Promise<boolean>
  execute: (
    context: PublishingContext,
    item: DueRecheck,
    signal: AbortSignal,
  ) => Promise<RecheckEnding>
}

export interface RecheckRunnerOptions extends RecheckPorts {
  manager: Pick<PublishingManager, 'updateBlocked'>
  pollMs?: number
}

/**
 * Carries out the looks that the service plans at published posts, one at a time. They change neither
 * a task nor its record. One that is left without a report falls due again when its claim runs out.
 */
export class PublishingRecheckRunner extends LoginPolls {
  constructor({ manager, pollMs = POLL_MS, ...ports }: RecheckRunnerOptions) {
    // The service lists a deferred recheck again at once; this host tries it once until it restarts.
    const handled = new Set<string>()
    super({
      pollMs,
      firstPollMs: pollMs,
      isBlocked: () => manager.updateBlocked,
      async poll(login) {
        for (const item of parseDueList(await login.context.request(`${RECHECKS}/due`))) {
          if (!login.isCurrent()) return
          if (handled.has(item.id)) continue
          handled.add(item.id)
          const claimToken = await claim(login, item).catch(() => undefined)
          if (claimToken) await carryOut(ports, login, item, claimToken)
          else handled.delete(item.id)
        }
      },
    })
  }
}

async function claim(login: PolledLogin, item: DueRecheck): Promise<unknown> {
  const reply = await post(login, item, 'claim', {})
  return membersOf(reply).claimToken
}

async function carryOut(
  { readiness, execute }: RecheckPorts,
  login: PolledLogin,
  item: DueRecheck,
  claimToken: unknown,
): Promise<void> {
  const { context, signal } = login
  if (!login.isCurrent()) return
  const isReady = await readiness(context, item).catch(() => false)
  if (!login.isCurrent()) return
  const { kind, url } = isReady
    ? await execute(context, item, signal).catch(() => DEFERRED)
    : DEFERRED
  if (!login.isCurrent()) return
  const report = { claimToken, ...RECHECK_OUTCOME_BY_KIND[kind], ...(url && { evidence: { url } }) }
  await post(login, item, 'result', report).catch(() => {})
}

function post({ context }: PolledLogin, { id }: DueRecheck, action: string, body: object) {
  const path = `${RECHECKS}/${encodeURIComponent(id)}/${action}`
  return context.request(path, { method: 'POST', body })
}

function parseDueList(reply: unknown): DueRecheck[] {
  const items = listOf(membersOf(reply).items)
  const text = (value: unknown) =>
    typeof value === 'string' || typeof value === 'number' ? String(value) : ''
  return items
    .filter(isRecord)
    .map(({ id, taskId }) => ({ id: text(id), taskId: text(taskId) }))
    .filter(({ id }) => id !== '')
}
