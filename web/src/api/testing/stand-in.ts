import { vi } from 'vitest'
import { createDemoService, type DemoServiceOptions } from '../../../../service/app.ts'
import { signIn } from '../../../../service/testing.ts'
import { requireUserRecord } from '../../contracts/accounts/user-record.ts'
import { setSession } from '../../session/session-store.ts'

/** Puts a new stand-in of the service behind `fetch`, with demo accounts that can sign in. */
export function startStandIn(options?: DemoServiceOptions) {
  const service = createDemoService(options)
  vi.stubGlobal('fetch', service.fetch)
  return {
    ...service,
    signIn: async (username: Parameters<typeof signIn>[1]) => {
      const { token, user } = await signIn(service, username)
      setSession(token, requireUserRecord(user))
    },
  }
}
