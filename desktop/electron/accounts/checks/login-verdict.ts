import {
  liveProbe,
  type AccountVerdict,
  type CheckedLogin,
  type LiveProbeOptions,
} from './hidden-window-probe.ts'
import { probePlatformSession, type SessionProbeOptions } from './session-probe.ts'

export interface LoginVerdictOptions
  extends LiveProbeOptions, Pick<SessionProbeOptions, 'sessions' | 'request'> {
  getUserAgent: () => string
  httpTimeoutMs?: number
}

/**
 * Judges one stored login: by a request to the platform's server, and by a hidden window where that can't
 * tell. `allowRecovery` is asked before a window is opened only because the request failed.
 */
export async function probeStoredLogin(
  options: LoginVerdictOptions,
  login: CheckedLogin,
  allowRecovery: () => boolean,
): Promise<AccountVerdict> {
  const { sessions, getUserAgent, httpTimeoutMs, now, request } = options
  const { accountId, platformKey, cookies, signal } = login
  const { outcome, reason, httpVerified } = await probePlatformSession({
    sessions,
    userAgent: getUserAgent(),
    timeoutMs: httpTimeoutMs,
    now,
    request,
    accountId,
    platformKey,
    cookies,
    signal,
  })
  if (outcome === 'needs-live-fallback') {
    return liveProbe(options, login, { allowExpire: true, fallbackReason: reason })
  }
  if (outcome !== 'probe-error' && outcome !== 'unsupported-platform') {
    return { outcome, reason, httpVerified }
  }
  // Where even the request couldn't be made, a window would fare no better.
  return reason !== 'probe_exception' && allowRecovery()
    ? liveProbe(options, login, { allowExpire: false, fallbackReason: reason })
    : { outcome: 'probe-error', reason, httpVerified: false }
}
