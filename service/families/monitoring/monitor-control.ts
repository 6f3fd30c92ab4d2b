import { isRecord } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  // Clients report how the work behind a command goes on. Each report has a revision, so that one
  // that arrives late never covers a newer one.
  app.post('/desktop/monitor-control/results', async (c) => {
    const account = caller(c)
    const { results } = await readBody(c)
    if (!Array.isArray(results) || results.length > 32 || !results.every(isRecord)) {
      throw new Refusal(400, '执行结果格式无效')
    }
    const acknowledged: unknown[] = []
    const rejected: unknown[] = []
    for (const { id, revision, ...operation } of results) {
      const command = store.deviceCommands.get(String(id))
      if (command?.accountId !== account.id) {
        rejected.push({ id, revision })
        continue
      }
      if (Number(revision) > Number(command.operation?.revision ?? 0)) {
        command.operation = { ...operation, revision, remoteAddress: '127.0.0.1' }
      }
      acknowledged.push({ id, revision })
    }
    return c.json({ acknowledged, rejected })
  })

  return app
}
