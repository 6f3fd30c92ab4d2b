import type { EngineKey } from '#bridge/platforms.ts'
import type { EngineLogins } from '../../engines/logins/engine-login-types.ts'
import type { MonitorContext } from '../monitor-context.ts'
import { unlessDamaged } from '../runs/run-records.ts'

/** Those that can't be asked here: there is no login, or a question has found that it has ended. */
export async function signedOutAmong(
  wanted: readonly EngineKey[],
  engines: Pick<EngineLogins, 'cached' | 'store'>,
  context: MonitorContext,
): Promise<EngineKey[]> {
  const signedOut: EngineKey[] = []
  for (const engine of wanted) {
    // Nothing is cached of a login that was removed, perhaps to make way for another account's.
    const reading = engines.store.read(context.ownerId, 'engine', engine)
    const login = await unlessDamaged(reading, null)
    const hasEnded = engines.cached(context, engine)?.code === 'ENGINE_LOGIN_REQUIRED'
    if (!login || hasEnded) signedOut.push(engine)
  }
  return signedOut
}
