import { QUALIFICATION_PLATFORMS } from '#bridge/platform-abilities.ts'
import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import { reportBlocker, type QualificationProbeResult } from './account-qualification.ts'
import { authFailure } from '../auth-failures.ts'
import { credentialSessionRevision, type CredentialRecord } from '../vault/credential-record.ts'
import type { CredentialVault } from '../vault/credential-vault.ts'
import { loginCheckAssistance, type LoginCheckAssistanceOptions } from './login-check-assistance.ts'
import {
  publicPlatformResult,
  type PlatformFindings,
  type PlatformResult,
} from './login-check-report.ts'
import { probeStoredLogin, type LoginVerdictOptions } from './login-verdict.ts'
import {
  LOGIN_CHECK_FAILURES,
  askService,
  isSignedOut,
  ServiceRequestError,
  type ServiceRequest,
} from '../service-request.ts'
import type { ProbedAccount } from './qualification-probe.ts'

export interface LoginCheckRunOptions extends LoginVerdictOptions, LoginCheckAssistanceOptions {
  vault: Pick<CredentialVault, 'list' | 'read'>
  runQualification: (account: ProbedAccount) => Promise<QualificationProbeResult>
  /** How many windows one run may open only because a request failed. */
  maxLiveFallbackRecoveriesPerRun?: number
}

export interface LoginCheckScope {
  command: ControlCommandContext
  /** Throws once the window's login is no longer the one that the command came for. */
  assertCurrent: () => void
  /** Ends the run; what is left is reported as not checked. */
  signal: AbortSignal
}

/** An account that the service holds for signed in. */
interface CheckedAccount {
  rowId: string
  accountId: string
  platformKey: PlatformKey
  qualified: boolean
}

type Findings = Omit<PlatformFindings, 'platformKey' | 'accountId'>

/** Checks the accounts of one user, one after another, and tells the service which logins have ended. */
export class LoginCheckRun {
  private readonly options: LoginCheckRunOptions
  private readonly scope: LoginCheckScope
  private recoveriesLeft: number

  constructor(options: LoginCheckRunOptions, scope: LoginCheckScope) {
    this.options = options
    this.scope = scope
    this.recoveriesLeft = options.maxLiveFallbackRecoveriesPerRun ?? 6
  }

  /** The results, in the service's order. */
  async checkAccounts(): Promise<PlatformResult[]> {
    const { signal, assertCurrent, command } = this.scope
    const stored = await this.options.vault.list(command.ownerId)
    assertCurrent()
    if (signal.aborted) return []
    const rows = await this.ask({ path: '/platform-accounts' })
    assertCurrent()
    if (signal.aborted) return []
    if (!Array.isArray(rows)) throw authFailure('listUnusable')

    const results: PlatformResult[] = []
    for (const account of rows.flatMap(checkedAccount)) {
      const { platformKey, accountId } = account
      const isLocal = stored.some(
        (login) => login.platformKey === platformKey && login.accountId === accountId,
      )
      const findings = await this.check(account, isLocal)
      results.push(publicPlatformResult({ platformKey, accountId, ...findings }))
    }
    return results
  }

  private async check(account: CheckedAccount, isLocal: boolean): Promise<Findings> {
    const { signal, assertCurrent, command } = this.scope
    if (signal.aborted) return notChecked(false)
    assertCurrent()
    if (!isLocal) return { outcome: 'missing-local', windowsClosed: false }

    const findings: Findings = {
      outcome: 'probe-error',
      reason: 'probe_exception',
      windowsClosed: false,
    }
    try {
      const login = await this.options.vault.read(command.ownerId, account.accountId)
      assertCurrent()
      if (login?.platformKey !== account.platformKey) {
        await this.expire(account)
        return { outcome: 'expired', reason: 'vault_entry_missing', windowsClosed: false }
      }
      const { windowsClosed = false, ...verdict } = await probeStoredLogin(
        this.options,
        {
          accountId: account.accountId,
          platformKey: account.platformKey,
          cookies: login.cookies,
          signal,
          assistance: loginCheckAssistance(this.options, command),
        },
        () => this.allowRecovery(),
      )
      findings.windowsClosed = windowsClosed
      if (signal.aborted || verdict.outcome === 'aborted') return notChecked(windowsClosed)
      if (verdict.outcome === 'expired') {
        if (await this.hasChanged(login)) return { ...findings, reason: 'login_renewed' }
        await this.expire(account)
      }
      if (verdict.outcome !== 'ready' || !mayLackQualification(account)) {
        return { ...verdict, windowsClosed }
      }
      const qualification = await this.qualify(account, login, () => {
        findings.windowsClosed = true
      })
      return { ...verdict, ...qualification, windowsClosed: findings.windowsClosed }
    } catch (error) {
      if (isSignedOut(error)) throw error
      return findings
    }
  }

  /** Whether the platform lets the account publish, as far as that shows. */
  private async qualify(
    { rowId, accountId, platformKey }: CheckedAccount,
    { cookies }: CredentialRecord,
    onOpened: () => void,
  ): Promise<Pick<Findings, 'qualification' | 'qualificationCode'>> {
    const { signal, assertCurrent } = this.scope
    const login = { accountId, platformKey, cookies, signal, onOpened }
    const result = await this.options.runQualification(login)
    assertCurrent()
    if (result.outcome === 'clear') return { qualification: 'clear' }
    if (result.outcome !== 'blocked') return {}
    await reportBlocker((request) => this.ask(request), rowId, result)
    assertCurrent()
    return { qualification: 'blocked', qualificationCode: result.code }
  }

  /** The user may have signed in again meanwhile, and that login must not be marked as ended. */
  private async hasChanged(login: CredentialRecord): Promise<boolean> {
    const { ownerId, accountId } = login
    const stored = await this.options.vault.read(ownerId, accountId)
    return !stored || credentialSessionRevision(stored) !== credentialSessionRevision(login)
  }

  /** The service then asks the user to sign in again. */
  private async expire({ rowId }: CheckedAccount): Promise<void> {
    const path = `/platform-accounts/${encodeURIComponent(rowId)}/expire`
    try {
      await this.ask({ path, method: 'POST', body: {} })
    } catch (error) {
      // An account that is gone or unbound needs no mark, and the words of a success don't matter.
      const status = error instanceof ServiceRequestError ? error.status : undefined
      const done = isWhole(status, 200, 299) || status === 404 || status === 409
      if (!done) throw error
    }
  }

  private allowRecovery(): boolean {
    this.recoveriesLeft -= 1
    return this.recoveriesLeft >= 0
  }

  private ask(request: Omit<ServiceRequest, 'token'>): Promise<unknown> {
    const { token } = this.scope.command
    return askService(this.options, { ...request, token }, LOGIN_CHECK_FAILURES)
  }
}

function checkedAccount(row: unknown): CheckedAccount[] {
  if (!isRecord(row) || row.status !== 'active' || row.bound !== true) return []
  const { id, accountId, platformKey, qualificationState } = row
  if (typeof id !== 'string' || typeof accountId !== 'string' || !isPlatformKey(platformKey)) {
    return []
  }
  return [{ rowId: id, accountId, platformKey, qualified: qualificationState === 'clear' }]
}

const notChecked = (windowsClosed: boolean): Findings => ({
  outcome: 'aborted',
  reason: 'aborted',
  windowsClosed,
})

const mayLackQualification = ({ platformKey, qualified }: CheckedAccount) =>
  !qualified && QUALIFICATION_PLATFORMS.includes(platformKey)
