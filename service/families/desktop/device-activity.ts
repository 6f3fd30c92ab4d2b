import { Hono } from 'hono'
import { readBody, type ServiceEnv } from '../../http.ts'
import { caller, callerSession } from '../../sessions.ts'
import type { Store } from '../../store.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  // Clients report their health every minute. What they sent last is kept with their computer.
  app.post('/auth/device-activity', async (c) => {
    caller(c)
    const activity = await readBody(c)
    const device = store.devices.get(callerSession(c).deviceId ?? '')
    if (!device) return c.json({ recorded: false, reason: 'device-unregistered' })
    device.activity = activity
    device.lastSeenAt = store.now().toISOString()
    device.reportedAt = device.lastSeenAt
    return c.json({ recorded: true })
  })

  return app
}
