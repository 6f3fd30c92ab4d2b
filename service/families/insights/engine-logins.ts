import { ENGINE_KEYS } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import type { ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { workspaceOf } from '../accounts/accounts.ts'

/** Logins never leave the desktop. An engine counts as signed in when its last try brought an answer. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/monitor/engines/login-status', (c) => {
    const owner = workspaceOf(caller(c))
    const results = [...store.monitorResults.values()].filter(({ userId }) => userId === owner)
    const states = ENGINE_KEYS.map((key) => {
      const last = results.findLast(({ engine }) => engine === key)
      return [key, { loggedIn: last?.error === '' }] as const
    })
    return c.json(Object.fromEntries(states))
  })

  return app
}
