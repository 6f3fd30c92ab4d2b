import type { EngineLoginCalls, EngineLoginRequest } from '#bridge/engine-login-calls.ts'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import type { Step } from '../../../session/session-scope.ts'
import { getSessionToken } from '../../../session/session-store.ts'
import type { Tone } from '../../../ui/status/Chip.tsx'
import { askHost } from './ask-host.ts'

export type LoginAction = EngineLoginRequest['action']
type LoginsUpdate = (update: (logins: EngineLoginSnapshot[]) => EngineLoginSnapshot[]) => void

const ENGINE_LOGIN_LABELS: Record<EngineLoginSnapshot['status'], { label: string; tone: Tone }> = {
  missing: { label: '未登录', tone: 'danger' },
  saved: { label: '待检测', tone: 'warning' },
  opening: { label: '检测中', tone: 'running' },
  waiting: { label: '需处理', tone: 'warning' },
  ready: { label: '已登录', tone: 'success' },
  error: { label: '检测失败', tone: 'danger' },
}

export const loginBadge = (login: EngineLoginSnapshot | undefined) =>
  ENGINE_LOGIN_LABELS[login?.status ?? 'missing']

export const findLogin = (logins: readonly EngineLoginSnapshot[], engine: string) =>
  logins.find((login) => login.engine === engine)

/** Does the same with some engines, one after the other, showing each new state as it comes. */
export async function actOnLogins(
  step: Step,
  facet: EngineLoginCalls,
  { action, engines }: { action: LoginAction; engines: readonly EngineKey[] },
  updateLogins: LoginsUpdate,
): Promise<void> {
  for (const engine of engines) {
    const login = await step(() => askHost(facet[action](getSessionToken() ?? '', engine)))
    // The host only brought a window forward: the state is as it was.
    if (!login) continue
    updateLogins((logins) => [...logins.filter((other) => other.engine !== engine), login])
  }
}
