import type { EngineKey } from '#bridge/platforms.ts'
import { ENGINE_TARGETS } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { EngineLogins } from '../../engines/logins/engine-login-types.ts'
import type { MonitorContext } from '../monitor-context.ts'

const CHECK_LIFE_MS = 10 * 60_000
const UNFINISHED = '登录检测未完成，请重试，已保存会话保留'

/** Lets a fresh question pass only on a login that a check has lately found good. */
export async function preflight(
  engines: Pick<EngineLogins, 'cached' | 'start'>,
  context: MonitorContext,
  engine: EngineKey,
): Promise<void> {
  // Only a finished check leaves this stamp; a mere look at a login window doesn't.
  const isFresh = () =>
    Date.now() - Date.parse(engines.cached(context, engine)?.probeCheckedAt ?? '') <= CHECK_LIFE_MS
  if (engines.cached(context, engine)?.status === 'ready' && isFresh()) return
  const verdict = await engines.start(context, engine, { check: true })
  const { status } = verdict
  if (status === 'ready' && isFresh()) return

  const needsLogin = status === 'missing' || status === 'waiting'
  const fallback = needsLogin ? 'ENGINE_LOGIN_REQUIRED' : 'ENGINE_CHECK_FAILED'
  const code = (status !== 'ready' && verdict.code) || fallback
  const advice = code === 'ENGINE_LOGIN_REQUIRED' ? '请先在客户端完成登录' : UNFINISHED
  engineFail(code, `${ENGINE_TARGETS[engine].name}：${verdict.message || advice}`)
}
