import { isSha256 } from '#bridge/identifiers.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { ActivityWatchdog } from '../../core/activity-watchdog.ts'
import { captureOperation } from '../../core/operation-context.ts'
import {
  hasPlatformAccountIdentityReader,
  needsLegacyProviderIdentityProof,
  resolvePlatformAccountIdentity,
} from '../vault/account-identity.ts'
import {
  blockedNavigationLabel,
  blockedNavigationOrigin,
  failureLabel,
  safeAuthLoadErrorDetails,
  type AuthLoadError,
} from '../outside-windows/auth-load-error.ts'
import type { AuthOperation } from './auth-operation.ts'
import { creatorWaitingMessage } from '../inquiry/creator-waiting-messages.ts'
import { vaultFailure } from '../vault/credential-failures.ts'
import type { CredentialRecord } from '../vault/credential-record.ts'
import type { LegacyLogin } from '../inquiry/legacy-account-identity.ts'
import type {
  AuthWindowHandle,
  AuthWindowInspection,
  AuthWindowOptions,
} from './platform-auth-window.ts'
import {
  inspectPlatformLogin,
  isLiveServerVerified,
  platformCookies,
} from '../login-rules/login-recognition.ts'

export interface AuthDiagnostic {
  code: string
  stage: 'authorization'
  details: Record<string, unknown>
}

export interface LoginCaptureOptions {
  createPopup: (options: AuthWindowOptions) => Promise<AuthWindowHandle>
  /** Asks the platform whose a login is that was stored without its identity. */
  readLegacyIdentity: (login: LegacyLogin) => Promise<string | undefined>
  onDiagnostic: (event: AuthDiagnostic) => void
  now?: () => number
}

const STALL_THRESHOLD_MS = 90_000

/** Leads an authorisation from the platform's login page to a login whose owner is known. */
export class LoginCapture {
  private readonly options: LoginCaptureOptions
  private readonly now: () => number

  constructor(options: LoginCaptureOptions) {
    this.options = options
    this.now = options.now ?? Date.now
  }

  /** Shows the platform's login. Throws when a stored login can't prove whose it is. */
  async begin(operation: AuthOperation, stored: CredentialRecord | undefined): Promise<void> {
    if (stored) await this.proveLegacyIdentity(operation, stored)
    if (operation.pending) await this.openWindow(operation, stored)
  }

  /** Moves the authorisation on by what its window shows now. */
  async refresh(operation: AuthOperation): Promise<void> {
    const { pending, expiresAtMs, window } = operation
    if (pending && this.now() >= expiresAtMs) await operation.end('timedOut')
    else if (pending && window) await this.inspect(operation, window)
  }

  /**
   * A login that was stored before identities were kept must prove whose it is while it still works;
   * otherwise the new login could silently replace another account.
   */
  private async proveLegacyIdentity(
    operation: AuthOperation,
    stored: CredentialRecord,
  ): Promise<void> {
    const { platformKey } = operation.request
    if (!needsLegacyProviderIdentityProof(platformKey, stored.cookies, stored.providerIdentity)) {
      return
    }
    const proof = new AbortController()
    operation.watch(() => proof.abort())
    const { accountId, cookies } = stored
    const providerIdentity = await this.options
      .readLegacyIdentity({ accountId, platformKey, cookies, signal: proof.signal })
      .catch(() => undefined)
    // The attempt may have been cancelled, or have taken all the time there was.
    await this.refresh(operation)
    if (!operation.pending) return
    if (!isSha256(providerIdentity)) throw vaultFailure('legacyIdentityUnproven')
    operation.legacyIdentityProof = { expectedSavedAt: stored.savedAt, providerIdentity }
  }

  private async openWindow(
    operation: AuthOperation,
    stored: CredentialRecord | undefined,
  ): Promise<void> {
    const { platformKey, accountId, freshProfile } = operation.request
    const report = this.reporter(platformKey)
    const stall = new ActivityWatchdog({
      clock: this.now,
      thresholdMs: STALL_THRESHOLD_MS,
      collect: () => operation.window?.diagnostic() ?? {},
      assertCurrent: () => {
        if (!operation.awaitsLogin) throw new Error('the login is over')
      },
      report: (details) => report('AUTH_STALLED', { ...details, observation: true }),
    })
    operation.watch(() => stall.close())
    if (stored && !freshProfile) {
      operation.seedCookies = platformCookies(platformKey, stored.cookies, this.now())
    }
    try {
      operation.window = await this.options.createPopup({
        platformKey,
        accountId,
        seedCookies: operation.seedCookies,
        onClosed: () => (operation.windowClosed = true),
        onLoadError: (error) => loadFailed(operation, error, report),
      })
    } catch (error) {
      if (!operation.pending) return
      const code = 'AUTH_WINDOW_START_FAILED'
      report(code, safeAuthLoadErrorDetails(error))
      await operation.end('failed', `打开授权窗口失败${failureLabel(code, error)}，请重试`)
      return
    }
    if (operation.pending) operation.enter('opened')
    // Whatever ended the authorisation meanwhile found no window to close.
    else await operation.close()
  }

  private async inspect(operation: AuthOperation, window: AuthWindowHandle): Promise<void> {
    const { platformKey } = operation.request
    // Whoever closes the window now may have signed in after the first look at its cookies.
    const { windowClosed } = operation
    const seen = await window.inspect().catch(() => undefined)
    if (!operation.pending) return
    if (!seen) {
      await operation.end('failed')
      return
    }

    const { url, cookies, verification } = seen
    const providerIdentity = verification?.identityHash
    const verdict = inspectPlatformLogin(platformKey, url, cookies, this.now(), verification)
    const unidentified =
      verdict.ready &&
      hasPlatformAccountIdentityReader(platformKey) &&
      !resolvePlatformAccountIdentity(platformKey, verdict.cookies, providerIdentity)
    if (!verdict.ready || unidentified || this.isUnproven(operation, seen)) {
      if (unidentified) operation.enter('unidentified')
      else operation.enter('opened', creatorWaitingMessage(verdict.reason))
      // A login goes on only in its window.
      if (windowClosed) {
        await operation.end('abandoned', unidentified ? operation.message : undefined)
      }
      return
    }

    operation.stopWatching()
    const profileName = await window.profileName().catch(() => undefined)
    if (!operation.pending) return
    operation.profileName = profileName
    operation.login = { cookies: verdict.cookies, providerIdentity }
    operation.enter('captured')
    await operation.closeWindow()
  }

  /** The stored cookies look like a login even if it has ended, so the platform must vouch for them. */
  private isUnproven(
    { request: { platformKey }, seedCookies }: AuthOperation,
    { url, cookies, verification }: AuthWindowInspection,
  ): boolean {
    if (isLiveServerVerified(platformKey, verification)) return false
    const unchanged = cookies.filter(({ name, value }) =>
      seedCookies.some((seed) => seed.name === name && seed.value === value),
    )
    return inspectPlatformLogin(platformKey, url, unchanged, this.now(), verification).ready
  }

  /** Reports under the call that began the authorisation, also when a window event is the cause. */
  private reporter(platformKey: PlatformKey): Report {
    const inOperation = captureOperation()
    return (code, details) => {
      const event = { code, stage: 'authorization', details: { ...details, platformKey } } as const
      try {
        inOperation(() => this.options.onDiagnostic(event))
      } catch {
        // Diagnostics never stand in the way of a login.
      }
    }
  }
}

type Report = (code: string, details: Record<string, unknown>) => void

function loadFailed(operation: AuthOperation, error: AuthLoadError, report: Report): void {
  // Closing the window of a login that is already captured must not undo it.
  if (!operation.awaitsLogin) return
  const seen = operation.window?.diagnostic()
  if (error.code === 'AUTH_NAVIGATION_BLOCKED') {
    const blockedOrigin = blockedNavigationOrigin(error.target)
    report(error.code, { ...seen, ...(blockedOrigin && { blockedOrigin }) })
    const label = blockedNavigationLabel(error.target)
    void operation.end('failed', `授权页面跳转被阻止${label}，请反馈此诊断信息`)
  } else {
    const code = 'AUTH_PAGE_LOAD_FAILED'
    report(code, { ...seen, ...safeAuthLoadErrorDetails(error) })
    void operation.end('failed', `授权页面加载失败${failureLabel(code, error)}，请检查网络后重试`)
  }
}
