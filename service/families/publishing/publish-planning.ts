import { Hono } from 'hono'
import { Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { caller, callerSession } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { articlesOf } from '../content/articles.ts'
import { articleOwner } from '../desktop/desktop-sources.ts'
import type { PublishSelection } from './publish-selection.ts'
import type { PublishTask } from './publish-tasks.ts'

/** What a client's periodic plans read. The plans themselves are kept on its computer. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/publishing/planning-context', async (c) => {
    const userId = caller(c, 'client').id
    const context = { version: 1, userId, loginDeviceId: callerSession(c).deviceId ?? '' }
    try {
      return c.json({ ...context, available: true, ...(await articleSource(c, store)) })
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return c.json({ ...context, available: false })
    }
  })

  app.get('/publishing/contents', (c) =>
    c.json(articlesOf(store, articleOwner(c, store)).filter((article) => article.clientConfirmed)),
  )

  app.get('/publishing/requests/:requestId', (c) => {
    const taskIds = store.publishRequests.get(requestSlot(c, c.req.param('requestId')))
    const items = taskIds?.flatMap((id) => store.publishTasks.get(id) ?? [])
    return c.json({ found: items !== undefined, items: items ?? [] })
  })

  return app
}

/** Refuses a plan's round once its article source or its accounts are no longer those it was saved with. */
export async function assertPlanned(
  c: ServiceContext,
  store: Store,
  { accounts }: PublishSelection,
  sent: Record<string, unknown>,
): Promise<void> {
  if (sent.sourceReview === undefined) return
  if (sent.sourceReview !== (await articleSource(c, store)).sourceReview) {
    throw new Refusal(409, '文章来源已变化，请重新确认计划', 'PUBLISH_SOURCE_CHANGED')
  }
  const targets = accounts.map(({ id, platformKey, accountId }) => [id, platformKey, accountId])
  if (sent.accountReview !== (await sha256Hex(JSON.stringify(targets)))) {
    throw new Refusal(409, '计划的目标账号已变化', 'PUBLISH_PLAN_TARGET_CHANGED')
  }
}

/** So that a client which has lost the answer can look it up. */
export function rememberRequest(c: ServiceContext, store: Store, tasks: PublishTask[]): void {
  const requestId = c.req.header('idempotency-key')
  const taskIds = tasks.map(({ id }) => id)
  if (requestId) store.publishRequests.set(requestSlot(c, requestId), taskIds)
}

function requestSlot(c: ServiceContext, requestId: string): string {
  return JSON.stringify([caller(c, 'client').id, requestId])
}

async function articleSource(c: ServiceContext, store: Store) {
  const sourceUserId = articleOwner(c, store)
  const sourceReview = await sha256Hex(JSON.stringify([caller(c).id, sourceUserId]))
  return { sourceUserId, sourceReview }
}
