import type { PlatformKey } from '#bridge/platforms.ts'
import { sleep } from '../../core/timers.ts'
import type { AuthLoadError } from '../outside-windows/auth-load-error.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import type { AuthWindowHandle, AuthWindowOptions } from '../binding/platform-auth-window.ts'
import { inspectPlatformLogin, isLiveServerVerified } from '../login-rules/login-recognition.ts'
import { PLATFORM_AUTH_TARGETS } from '../login-rules/platform-targets.ts'

/** What a check has found out about one stored login. */
export interface AccountVerdict {
  outcome: 'ready' | 'expired' | 'probe-error' | 'aborted'
  reason: string
  /** It rests on what the platform's own server answered or showed. */
  httpVerified: boolean
  /** What the service's assistance made of the page, where it was asked. */
  aiVerdict?: string
  /** A window was opened for it, and has been closed again. */
  windowsClosed?: true
}

export interface CheckedLogin {
  accountId: string
  platformKey: PlatformKey
  cookies: readonly BrowserCookie[]
  signal: AbortSignal
  /** Lets the service's assistance look at a window that stays undecided. */
  assistance?: Pick<AuthWindowOptions, 'aiAssistRequest' | 'aiAssistTaskId' | 'onAiAssistTelemetry'>
}

export interface LiveProbeOptions {
  createPopup: (options: AuthWindowOptions, display: { show: false }) => Promise<AuthWindowHandle>
  now?: () => number
  liveProbeMs?: number
  aiRecheckMs?: number
}

export interface LiveProbeRules {
  /** False after a failed check: then the window may prove the login, but not its end. */
  allowExpire: boolean
  /** Why a window was needed; it remains the reason when the window tells nothing. */
  fallbackReason: string
}

const POLL_MS = 400
const RECOVERY_LIMIT_MS = 8000
const PENDING = 'live_check_pending'

/** Opens a stored login in a hidden window and watches where the platform leads it. Never fails. */
export async function liveProbe(
  options: LiveProbeOptions,
  login: CheckedLogin,
  rules: LiveProbeRules,
): Promise<AccountVerdict> {
  const { accountId, platformKey, cookies, signal, assistance } = login
  const failed = verdict('probe-error', rules.fallbackReason)
  let loadError: AuthLoadError | undefined
  let window: AuthWindowHandle
  try {
    window = await options.createPopup(
      {
        ...assistance,
        accountId,
        platformKey,
        seedCookies: cookies,
        onLoadError: (error) => (loadError = error),
      },
      { show: false },
    )
  } catch {
    return failed
  }
  const close = () => window.close()
  signal.addEventListener('abort', close)
  try {
    const live = new LiveLogin(options, login, rules, window, () => loadError)
    return { ...(await live.judge()), windowsClosed: true }
  } catch {
    return { ...(signal.aborted ? verdict('aborted', 'aborted') : failed), windowsClosed: true }
  } finally {
    signal.removeEventListener('abort', close)
    await closeHandle(window)
  }
}

function verdict(
  outcome: AccountVerdict['outcome'],
  reason: string,
  httpVerified = false,
): AccountVerdict {
  return { outcome, reason, httpVerified }
}

async function closeHandle(window: AuthWindowHandle): Promise<void> {
  try {
    window.close()
  } catch {
    // What can't be closed can still be wiped.
  }
  await window.dispose().catch(() => {})
}

/** What a window has shown: a login, or why not. */
interface Sight {
  ready: boolean
  reason: string
  /** A login was there by its cookies, but the platform's server never confirmed it. */
  unproven: boolean
}

/** A reason that tells of the check and not of the login. */
function isTransient(reason: string): boolean {
  return reason === PENDING || reason.endsWith('_check_unavailable')
}

class LiveLogin {
  private readonly options: Required<Omit<LiveProbeOptions, 'createPopup'>>
  private readonly login: CheckedLogin
  private readonly rules: LiveProbeRules
  private readonly window: AuthWindowHandle
  private readonly loadError: () => AuthLoadError | undefined

  constructor(
    { now = Date.now, liveProbeMs = 12_000, aiRecheckMs = 3500 }: LiveProbeOptions,
    login: CheckedLogin,
    rules: LiveProbeRules,
    window: AuthWindowHandle,
    loadError: () => AuthLoadError | undefined,
  ) {
    this.options = { now, liveProbeMs, aiRecheckMs }
    this.login = login
    this.rules = rules
    this.window = window
    this.loadError = loadError
  }

  async judge(): Promise<AccountVerdict> {
    const { allowExpire, fallbackReason } = this.rules
    const { liveProbeMs } = this.options
    const seen = await this.watch(
      allowExpire ? liveProbeMs : Math.min(liveProbeMs, RECOVERY_LIMIT_MS),
    )
    if (seen.ready) return verdict('ready', seen.reason, true)
    const error = this.loadError()
    if (error) {
      // A login that has ended may lead to a sign-in elsewhere, which the window refuses to show.
      const ledAway = error.code === 'AUTH_NAVIGATION_BLOCKED'
      return allowExpire && ledAway
        ? verdict('expired', 'login_required', true)
        : verdict('probe-error', fallbackReason)
    }
    const transient = isTransient(seen.reason)
    if (allowExpire && !transient && !seen.unproven) return verdict('expired', seen.reason, true)
    if (seen.unproven && this.mayRenew) {
      return this.consult(`${this.login.platformKey}_api_unverified`)
    }
    return this.consult(transient ? seen.reason : fallbackReason)
  }

  private async watch(durationMs: number): Promise<Sight> {
    const { now } = this.options
    const { platformKey, signal } = this.login
    const endMs = now() + durationMs
    const seen: Sight = { ready: false, reason: PENDING, unproven: false }
    do {
      signal.throwIfAborted()
      const { url, cookies, verification, errorPage } = await this.window.inspect()
      const login = inspectPlatformLogin(platformKey, url, cookies, now(), verification)
      // Before the first page is there, or while a captcha service's or an error stands in its place,
      // nothing speaks for the login, nor against it, whatever came before.
      const telling = !errorPage && login.reason !== 'unsupported_page'
      seen.reason = telling ? login.reason : PENDING
      // The cookies are those that the window was given, and they stay when a login has ended.
      seen.ready = telling && login.ready && isLiveServerVerified(platformKey, verification)
      const staysUnproven = seen.unproven && this.mayRenew
      seen.unproven = staysUnproven || (login.ready && !seen.ready)
      if (seen.ready || this.loadError() || now() >= endMs) break
      await sleep(POLL_MS, signal)
    } while (now() < endMs)
    return seen
  }

  private get mayRenew(): boolean {
    return PLATFORM_AUTH_TARGETS[this.login.platformKey].signInPage === 'may-renew'
  }

  /** The assistance may help to find a login. That there is none, it can't decide. */
  private async consult(reason: string): Promise<AccountVerdict> {
    const { signal } = this.login
    const undecided = verdict('probe-error', reason)
    const advice = await this.window.assistLoginCheck?.().catch(() => undefined)
    signal.throwIfAborted()
    if (!advice) return undecided
    const { kind, verdict: aiVerdict, consultRes } = advice
    if (kind !== 'acted' && kind !== 'reverify-ready') return { ...undecided, aiVerdict }

    const seen = await this.watch(this.options.aiRecheckMs).catch(() => undefined)
    signal.throwIfAborted()
    if (seen?.ready) {
      consultRes.reportImmediateVerifiedSuccess({ healedStage: 'platform-login-check', aiVerdict })
      return { ...verdict('ready', seen.reason, true), aiVerdict }
    }
    consultRes.reportUnconfirmedFailure('platform_recheck_unverified')
    return { ...undecided, aiVerdict: kind === 'acted' ? aiVerdict : 'logged-in-unverified' }
  }
}
