import type { Session } from 'electron'
import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { sessionRequest, turnsAway, type SessionReply } from '../../core/session-request.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { ACCEPT_JSON, type CreatorRequest } from '../inquiry/creator-requests.ts'
import {
  CreatorSessionInspector,
  hasCreatorCredential,
  hasCreatorSession,
  type CreatorPlatform,
} from '../inquiry/creator-session.ts'
import { BAIJIAHAO_LASTING_LOGIN, WECHAT_MP_LOGIN } from '../login-rules/login-cookies.ts'
import { platformCookies } from '../login-rules/login-recognition.ts'
import { DIRECT_PROBES, type DirectPlatform } from './session-probe-replies.ts'
import { stateVerdict, type SessionProbeVerdict } from './session-probe-verdict.ts'
import { evaluateStoredPlatformLogin } from '../login-rules/stored-login.ts'
import { probeWechatMpSession } from './wechat-session-probe.ts'
import { withStoredLogin, type SessionSource } from '../outside-windows/windowless-session.ts'

export interface SessionProbeOptions extends SessionSource {
  accountId: string
  platformKey: string
  cookies: readonly BrowserCookie[]
  signal?: AbortSignal
  /** For each request; a probe sends two at most. */
  timeoutMs?: number
  now?: () => number
  request?: typeof sessionRequest
}

const ABORTED: SessionProbeVerdict = { outcome: 'aborted', reason: 'aborted', httpVerified: false }

/**
 * Asks a platform's server whether a stored login still holds. It only reads, opens no window and leaves
 * nothing behind. Never fails.
 */
export async function probePlatformSession(
  options: SessionProbeOptions,
): Promise<SessionProbeVerdict> {
  const { accountId, platformKey, cookies, signal, now = Date.now } = options
  if (!isPlatformKey(platformKey)) {
    return { outcome: 'unsupported-platform', reason: 'unsupported_platform', httpVerified: false }
  }
  if (signal?.aborted) return ABORTED
  const nowMs = now()
  const login = platformCookies(platformKey, cookies, nowMs)
  if (!mayBeSignedIn(platformKey, login, nowMs)) {
    return { outcome: 'expired', reason: 'credential_missing', httpVerified: false }
  }
  let verdict: SessionProbeVerdict
  try {
    verdict = await withStoredLogin(options, { accountId, cookies: login, signal }, (session) =>
      askPlatform(platformKey, session, login, options),
    )
  } catch {
    verdict = { outcome: 'probe-error', reason: 'probe_exception', httpVerified: false }
  }
  return signal?.aborted ? ABORTED : verdict
}

/** Without these cookies no platform would say yes, so none is asked. */
function mayBeSignedIn(
  platform: PlatformKey,
  login: readonly BrowserCookie[],
  nowMs: number,
): boolean {
  if (hasCreatorSession(platform)) {
    // Where a window may sign in with the cookies of other domains, any of them will do.
    const windowMayTell = REFUSALS.get(`${platform}_credential_missing`) === 'needs-live-fallback'
    return windowMayTell ? login.length > 0 : hasCreatorCredential(platform, login, nowMs)
  }
  if (platform === 'wechat_mp') {
    return login.some(({ name }) => WECHAT_MP_LOGIN.includes(name))
  }
  return evaluateStoredPlatformLogin(platform, login, nowMs).ready
}

async function askPlatform(
  platform: PlatformKey,
  session: Session,
  login: readonly BrowserCookie[],
  options: SessionProbeOptions,
): Promise<SessionProbeVerdict> {
  if (hasCreatorSession(platform)) return askBackOffice(platform, session, login, options)

  const { signal, timeoutMs = 8000, request: send = sessionRequest } = options
  const ask: Ask = (request, maxBytes = 512 * 1024) =>
    send(session, { ...request, redirect: 'manual', timeoutMs, maxBytes, signal })
  const verdict =
    platform === 'wechat_mp'
      ? await probeWechatMpSession(ask).catch(() => stateVerdict(platform, undefined))
      : await askDirectly(platform, ask)
  return DOUBTS[platform]?.(verdict, login)
    ? { ...verdict, outcome: 'needs-live-fallback' }
    : verdict
}

type Ask = (request: CreatorRequest, maxBytes?: number) => Promise<SessionReply>

/** Platforms that turn requests away although the login still works in a window. */
const DOUBTS: Partial<
  Record<PlatformKey, (verdict: SessionProbeVerdict, login: readonly BrowserCookie[]) => boolean>
> = {
  wechat_mp: ({ outcome }) => outcome === 'expired',
  ctrip: ({ outcome }) => outcome === 'expired',
  csdn: ({ outcome }) => outcome !== 'ready',
  baijiahao: ({ outcome }, login) =>
    outcome === 'expired' && login.some(({ name }) => BAIJIAHAO_LASTING_LOGIN.includes(name)),
}

async function askDirectly(platform: DirectPlatform, ask: Ask): Promise<SessionProbeVerdict> {
  const { request, read, unavailable } = DIRECT_PROBES[platform]
  let status: number
  let reply: unknown
  try {
    const answer = await ask({ ...request, headers: { ...ACCEPT_JSON, ...request.headers } })
    status = answer.status
    reply = answer.text === '' ? undefined : JSON.parse(answer.text)
  } catch {
    return { ...stateVerdict(platform, undefined), ...(unavailable && { reason: unavailable }) }
  }
  if (turnsAway(status)) return stateVerdict(platform, 'signed-out')
  return stateVerdict(platform, status === 200 && isRecord(reply) ? read(reply) : undefined)
}

/** What the back offices' refusals mean. Any other reason leaves the login undecided. */
const REFUSALS = new Map<string, 'expired' | 'needs-live-fallback'>([
  ['netease_session_rejected', 'expired'],
  ['netease_no_creator', 'expired'],
  ['netease_credential_missing', 'expired'],
  ['douyin_session_rejected', 'expired'],
  ['douyin_no_creator', 'expired'],
  ['douyin_credential_missing', 'expired'],
  ['sohu_session_rejected', 'needs-live-fallback'],
  ['sohu_select_creator', 'needs-live-fallback'],
  ['sohu_no_creator', 'expired'],
  ['sohu_creator_unavailable', 'expired'],
  ['dayu_session_rejected', 'needs-live-fallback'],
  ['dayu_credential_missing', 'needs-live-fallback'],
  ['dayu_no_creator', 'expired'],
])

async function askBackOffice(
  platform: CreatorPlatform,
  session: Session,
  login: readonly BrowserCookie[],
  { signal, timeoutMs = 8000, now, request }: SessionProbeOptions,
): Promise<SessionProbeVerdict> {
  const inspector = new CreatorSessionInspector(platform, session, { timeoutMs, now, request })
  const stop = (): void => inspector.dispose()
  signal?.addEventListener('abort', stop, { once: true })
  try {
    const { ready, reason } = await inspector.inspect(login)
    if (ready) return { outcome: 'ready', reason, httpVerified: true }
    const refusal = REFUSALS.get(reason)
    // Nobody was asked about a login without its cookies.
    const httpVerified = refusal !== undefined && !reason.endsWith('_credential_missing')
    return { outcome: refusal ?? 'probe-error', reason, httpVerified }
  } finally {
    signal?.removeEventListener('abort', stop)
    inspector.dispose()
  }
}
