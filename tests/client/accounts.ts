import type {
  AuthOperationSnapshot,
  PlatformAccountRow,
} from '../../bridge/platform-auth-channel.ts'
import type { PlatformKey } from '../../bridge/platforms.ts'
import type { Client } from './client.ts'
import { waitFor } from './wait.ts'

/** Binds an account by signing in on the platform's stand-in, and answers the service's row of it. */
export async function bindAccount(
  client: Client,
  platformKey: PlatformKey,
  name = '净水日记',
): Promise<PlatformAccountRow> {
  return finishBinding(client, await startBinding(client, platformKey), name)
}

/** Opens the window in which a user signs in to a platform. */
export function startBinding(client: Client, platformKey: PlatformKey) {
  return client.ask('auth', 'start', { platformKey, requestId: crypto.randomUUID() })
}

/** Signs in on the platform's own page, in the login window that the client has opened. */
export async function signInOnPlatform(client: Client, platformKey: PlatformKey, name: string) {
  const window = await client.window(`${platformKey} 账号授权`)
  await window.type('input[name=name]', name)
  await window.click('form button')
}

/** Signs in, and waits until the client has found the login and the account's name. */
export async function authorise(
  client: Client,
  { operationId, platformKey }: AuthOperationSnapshot,
  name: string,
): Promise<void> {
  await signInOnPlatform(client, platformKey, name)
  let last: AuthOperationSnapshot | undefined
  await waitFor(
    () => `the login of ${name} on ${platformKey}: ${JSON.stringify(last)}`,
    async () => {
      last = await client.ask('auth', 'status', operationId)
      return last.status === 'ready' && last.profileName === name
    },
  )
}

/** Signs in and keeps the login under the name that the platform tells. */
export async function finishBinding(
  client: Client,
  operation: AuthOperationSnapshot,
  name: string,
): Promise<PlatformAccountRow> {
  await authorise(client, operation, name)
  const ended = await client.ask('auth', 'complete', operation.operationId, name)
  if (ended.status !== 'completed' || !ended.account) {
    throw new Error(`${name} was not bound: ${JSON.stringify(ended)}`)
  }
  return ended.account
}
