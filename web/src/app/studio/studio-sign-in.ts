import { ConsoleApi } from '../../api/index.ts'
import { parseUserRecord } from '../../contracts/accounts/user-record.ts'
import { persistRuntimeMode } from '../../session/runtime-mode.ts'
import { dropOperatorSession, setSession, setSessionToken } from '../../session/session-store.ts'
import type { Credentials } from '../sign-in/sign-in.ts'

/** Signs a creator in. A wrong password only fails: the studio stays open and says so. */
export async function signInToStudio({ username, password }: Credentials): Promise<void> {
  persistRuntimeMode('web')
  const { token, user } = await ConsoleApi.login(username.trim(), password, {
    retainSession: true,
  })
  setSessionToken(token)
  // The sign-in's own record may be out of date. It has to do when no newer one can be had.
  const current = await ConsoleApi.me({ retainSession: true }).then(
    parseUserRecord,
    () => undefined,
  )
  // An impersonation that was left open belongs to whoever was signed in before.
  dropOperatorSession()
  setSession(token, current ?? user)
}
