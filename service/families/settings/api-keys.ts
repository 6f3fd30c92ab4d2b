/*
 * Serves the listing, creation, switching and deletion of API keys, building the same four routes
 * once for each kind of key. The store is keyed by a key's full text, which the record itself
 * doesn't hold. Every handler but the creating one starts from the caller's own keys of the
 * route's kind, and replies that describe a key go through one function that cuts its text to a
 * prefix.
 */
import { oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  found,
  isName,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { randomSecret } from '../../support/bytes.ts'
import { KEY_PREFIX_LENGTH, type ApiKey } from '../desktop/desktop-sources.ts'

const KINDS = [
  { kind: 'article', address: '/generation/api-keys', prefix: 'vyrak_' },
  { kind: 'monitor', address: '/monitor/api-keys', prefix: 'vyrmk_' },
] as const

const isStatus = oneOf(['active', 'disabled'])

/** A key's full text leaves the service once, in the reply to its creation. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  for (const { kind, address, prefix } of KINDS) {
    // Text and record stay paired, because a later step needs the text to delete a key or show its
    // prefix.
    const own = (c: ServiceContext) => {
      const { id } = caller(c, 'user')
      return [...store.apiKeys].filter(([, key]) => key.ownerId === id && key.kind === kind)
    }
    // A key of another owner or of the other kind is not among those searched, so its id fares
    // like an unknown one.
    const named = (c: ServiceContext) =>
      found(own(c).find(([, { id }]) => id === c.req.param('id')))

    app.get(address, (c) =>
      c.json(
        own(c)
          .toReversed()
          .map(([text, key]) => record(text, key)),
      ),
    )

    app.post(address, async (c) => {
      const { id: ownerId } = caller(c, 'user')
      const { name, expiresAt } = await readBody(c)
      if (!isName(name)) throw new Refusal(400, '请填写 Key 名称')
      const text = prefix + randomSecret()
      // Without expiresAt in the body the field stays empty; any other value, null included, must
      // pass endOfDay.
      const key: ApiKey = {
        id: crypto.randomUUID(),
        ownerId,
        kind,
        name,
        status: 'active',
        createdAt: store.now().toISOString(),
        lastUsedAt: '',
        expiresAt: expiresAt === undefined ? '' : endOfDay(store, expiresAt),
      }
      store.apiKeys.set(text, key)
      return c.json({ ...record(text, key), key: text }, 201)
    })

    app.put(`${address}/:id`, async (c) => {
      const [text, key] = named(c)
      const { status } = await readBody(c)
      if (!isStatus(status)) throw new Refusal(400, 'Key 状态无效')
      key.status = status
      return c.json(record(text, key))
    })

    app.delete(`${address}/:id`, (c) => {
      store.apiKeys.delete(named(c)[0])
      return c.json({ ok: true })
    })
  }

  return app
}

function record(text: string, { ownerId, ...key }: ApiKey) {
  return { ...key, userId: ownerId, keyPrefix: text.slice(0, KEY_PREFIX_LENGTH) }
}

/** A key lasts through the chosen day in Beijing. */
function endOfDay(store: Store, day: unknown): string {
  // The day 2030-03-01 ends at 2030-03-01T15:59:59.999Z. The negated comparison also refuses an
  // unreadable day: an invalid date is not greater than anything, and toISOString would throw on
  // it.
  const end = new Date(`${String(day)}T23:59:59.999+08:00`)
  if (!(end > store.now())) throw new Refusal(400, '有效期须晚于当前时间')
  return end.toISOString()
}
