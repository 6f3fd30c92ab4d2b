import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { publishTasksOf } from './publish-tasks.ts'
import { withSummary, type Recheck } from './rechecks.ts'

/** A read takes two minutes. */
const CLAIM_MS = 10 * 60 * 1000

/** A computer's right to one recheck, by that recheck's id. It is kept for a repeated report. */
export interface RecheckClaim {
  token: string
  expiresAt: number
}

const isState = oneOf(['alive', 'gone', 'unknown'])

/** The rechecks that a user's computers carry out. None of them changes its task's state. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  function rechecksOf(c: ServiceContext) {
    return publishTasksOf(store, caller(c, 'client'))
      .filter(({ status }) => status === 'published')
      .flatMap((task) => (task.rechecks ?? []).map((recheck) => ({ task, recheck })))
      .filter(({ recheck }) => recheck.channel === 'desktop-recheck')
  }

  function named(c: ServiceContext) {
    const { task, recheck } = found(rechecksOf(c).find((it) => it.recheck.id === c.req.param('id')))
    const change = (changes: Partial<Recheck>): void => {
      Object.assign(recheck, changes)
      Object.assign(task, withSummary(task.rechecks ?? []))
    }
    return { recheck, change }
  }

  function isDue({ id, status, plannedAt }: Recheck): boolean {
    const now = store.now().getTime()
    if (status === 'claimed') return (store.recheckClaims.get(id)?.expiresAt ?? 0) <= now
    return status === 'pending' && Date.parse(plannedAt) <= now
  }

  app.get('/desktop/publish-rechecks/due', (c) => {
    const due = rechecksOf(c)
      .map(({ recheck }) => recheck)
      .filter(isDue)
    return c.json({ items: due.toSorted((a, b) => a.plannedAt.localeCompare(b.plannedAt)) })
  })

  app.post('/desktop/publish-rechecks/:id/claim', (c) => {
    const { recheck, change } = named(c)
    if (!isDue(recheck)) throw new Refusal(409, '复查尚未到期或已被领取', 'PUBLISH_STATE_CONFLICT')
    const token = crypto.randomUUID()
    store.recheckClaims.set(recheck.id, { token, expiresAt: store.now().getTime() + CLAIM_MS })
    change({ status: 'claimed' })
    return c.json({ claimToken: token })
  })

  app.post('/desktop/publish-rechecks/:id/result', async (c) => {
    const { claimToken, outcome, state, detail, evidence } = await readBody(c)
    const { recheck, change } = named(c)
    const claim = store.recheckClaims.get(recheck.id)
    if (!claim || claim.token !== claimToken) {
      throw new Refusal(409, '复查领取已失效', 'PUBLISH_LEASE_ENDED')
    }
    if (recheck.status !== 'claimed') return c.json(recheck)
    if (outcome === 'deferred') {
      change({ status: 'pending' })
    } else if (outcome === 'completed' && isState(state) && isText(detail, 1, 80)) {
      const finding = { state, detail, evidence: isRecord(evidence) ? evidence : {} }
      change({ ...finding, status: 'completed', executedAt: store.now().toISOString() })
    } else {
      throw new Refusal(400, '复查结果无效', 'INVALID_PUBLISH_REQUEST')
    }
    return c.json(recheck)
  })

  return app
}
