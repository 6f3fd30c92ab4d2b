import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { isAccountId } from '#bridge/identifiers.ts'
import type {
  AuthOperationSnapshot,
  AuthRequest,
  PlatformAccountRow,
} from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import type { LoginScope } from '../../core/login-scopes.ts'
import { after, every } from '../../core/timers.ts'
import { authFailure } from '../auth-failures.ts'
import { AuthOperation, type SavedLogin } from './auth-operation.ts'
import { PLATFORM_AUTH_TARGETS } from '../login-rules/platform-targets.ts'
import { parseAccountName } from '../vault/credential-record.ts'
import type { CredentialVault } from '../vault/credential-vault.ts'
import { LoginCapture, type LoginCaptureOptions } from './login-capture.ts'
import { isSignedOut } from '../service-request.ts'

/** The console login under which accounts are bound. Its signal ends everything unsaved. */
export type AuthScope = Pick<LoginScope, 'id' | 'ownerId' | 'signal'>

/** All that the service learns of an account. */
export interface AccountMetadata {
  platformKey: string
  accountId: string
  accountName: string
  authType: 'cookie'
  /** The row whose account signed in again. */
  rowId?: string
  /** The row and the account whose place this one takes. */
  replaceRowId?: string
  replaceAccountId?: string
}

/** Makes an account known to the service and answers the service's row of it. */
export type SyncMetadata = (metadata: AccountMetadata) => Promise<PlatformAccountRow>

export interface PlatformAuthManagerOptions extends LoginCaptureOptions {
  vault: Pick<CredentialVault, 'assertEncryption' | 'read' | 'save' | 'markSynced' | 'remove'>
  /** Replaces the time that each platform allows for a login. */
  timeoutMs?: number
  /** How often an open window is looked at; 0 leaves that to the console's questions. */
  pollMs?: number
}

const TIMEOUT_MS = 10 * 60_000

/**
 * Binds platform accounts: captures the login, stores it on this computer under the user's name for it and
 * makes the account known to the service. A console login has one authorisation at a time, and its calls
 * run one after another.
 */
export class PlatformAuthManager {
  private readonly options: PlatformAuthManagerOptions
  private readonly now: () => number
  private readonly capture: LoginCapture
  /** The latest authorisation of each console login. */
  private readonly operations = new Map<string, AuthOperation>()
  private readonly queues = new KeyedChain()

  constructor(options: PlatformAuthManagerOptions) {
    this.options = options
    this.now = options.now ?? Date.now
    this.capture = new LoginCapture(options)
  }

  /** `preflight` may refuse an account before anything is opened for it. */
  async start(
    scope: AuthScope,
    request: AuthRequest,
    preflight: () => Promise<void> = async () => {},
  ): Promise<AuthOperationSnapshot> {
    return this.serial(scope, async (ownerId) => {
      const { vault } = this.options
      const { platformKey, accountId } = request
      vault.assertEncryption()
      const former = this.operations.get(scope.id)
      if (former?.request.requestId === request.requestId) {
        if (!isDeepStrictEqual(former.request, request)) throw authFailure('requestChanged')
        return this.refresh(former)
      }
      if (former?.active) throw authFailure('busy')
      await preflight()
      scope.signal.throwIfAborted()
      await former?.close()
      const stored = accountId === undefined ? undefined : await vault.read(ownerId, accountId)
      scope.signal.throwIfAborted()
      if (stored && stored.platformKey !== platformKey) throw authFailure('platformMismatch')
      this.assertPlatformFree(scope, ownerId, platformKey)

      const operation = new AuthOperation(
        ownerId,
        request,
        this.now() + this.allowedMs(platformKey),
      )
      this.operations.set(scope.id, operation)
      try {
        await this.capture.begin(operation, stored)
      } catch (error) {
        this.operations.delete(scope.id)
        await operation.close()
        throw error
      }
      if (operation.pending) this.keepRefreshing(scope, operation)
      return operation.snapshot()
    })
  }

  async current(scope: AuthScope): Promise<AuthOperationSnapshot | null> {
    return this.serial(scope, async () => {
      const operation = this.operations.get(scope.id)
      return operation ? this.refresh(operation) : null
    })
  }

  async status(scope: AuthScope, operationId: string): Promise<AuthOperationSnapshot> {
    return this.serial(scope, async () => this.refresh(this.getOperation(scope, operationId)))
  }

  /** Stores the captured login. Called again, it repeats only what failed. */
  async complete(
    scope: AuthScope,
    operationId: string,
    accountName: unknown,
    syncMetadata: SyncMetadata,
  ): Promise<AuthOperationSnapshot> {
    return this.serial(scope, async () => {
      const operation = this.getOperation(scope, operationId)
      const name = parseAccountName(accountName)
      if (operation.saved && operation.saved.summary.accountName !== name) {
        throw authFailure('nameChanged')
      }
      if (operation.status === 'completed') return operation.snapshot()
      const saved = operation.saved ?? (await this.save(operation, name))
      if (scope.signal.aborted) operation.enter('savedTooLate')
      else await this.sync(operation, saved, syncMetadata)
      return operation.snapshot()
    })
  }

  /** A login that is stored already stays: the service may know its account. */
  async cancel(scope: AuthScope, operationId: string): Promise<AuthOperationSnapshot> {
    return this.serial(scope, async () => {
      const operation = this.getOperation(scope, operationId)
      if (!operation.saved) await operation.revoke()
      return operation.snapshot()
    })
  }

  /** Ends what belongs to a console login that has ended. */
  revoke(scopeId: string): void {
    void this.operations.get(scopeId)?.revoke()
    this.operations.delete(scopeId)
  }

  cancelPendingForOwner(ownerId: string): void {
    for (const operation of this.operations.values()) {
      if (operation.ownerId === ownerId && operation.pending) void operation.revoke()
    }
  }

  /** Makes a stored account known to the service, which never confirmed it. */
  async recoverAccount(
    scope: AuthScope,
    accountId: string,
    syncMetadata: SyncMetadata,
  ): Promise<PlatformAccountRow> {
    return this.serial(scope, async (ownerId) => {
      const { vault } = this.options
      const stored = await vault.read(ownerId, accountId)
      scope.signal.throwIfAborted()
      if (!stored) throw authFailure('credentialMissing')
      const latest = this.operations.get(scope.id)
      if (latest?.pending) throw authFailure('busy')
      const operation = latest?.accountId === accountId && latest.saved ? latest : undefined

      const { platformKey, accountName, pendingSync } = stored
      try {
        const account = await syncMetadata({
          platformKey,
          accountId,
          accountName,
          authType: 'cookie',
          rowId: pendingSync?.rowId ?? operation?.request.rowId,
          replaceRowId: pendingSync?.replaceRowId,
          replaceAccountId: pendingSync?.replaceAccountId,
        })
        const syncId = pendingSync?.id ?? ''
        const summary = await vault.markSynced(ownerId, accountId, syncId)
        if (operation) {
          operation.saved = { syncId, summary, account }
          operation.enter('completed')
        }
        return account
      } catch (error) {
        if (isTerminalConflict(error)) {
          await vault.remove(ownerId, accountId)
          operation?.refuse(error.message)
        }
        throw error
      }
    })
  }

  /** Whether any call is still at work. */
  busy(): boolean {
    return this.queues.busy()
  }

  private async serial<T>(scope: AuthScope, action: (ownerId: string) => Promise<T>): Promise<T> {
    const { ownerId } = scope
    if (!isAccountId(ownerId)) throw authFailure('noLogin')
    return this.queues.run(scope.id, async () => {
      scope.signal.throwIfAborted()
      return action(ownerId)
    })
  }

  private getOperation(scope: AuthScope, operationId: string): AuthOperation {
    const operation = this.operations.get(scope.id)
    if (operation?.id !== operationId) throw authFailure('operationMissing')
    return operation
  }

  private assertPlatformFree(scope: AuthScope, ownerId: string, platformKey: string): void {
    for (const [scopeId, other] of this.operations) {
      const rival = other.ownerId === ownerId && other.request.platformKey === platformKey
      if (scopeId !== scope.id && rival && other.active) throw authFailure('busyElsewhere')
    }
  }

  private allowedMs(platformKey: PlatformKey): number {
    const { loginLimitMs = TIMEOUT_MS } = PLATFORM_AUTH_TARGETS[platformKey]
    return this.options.timeoutMs ?? loginLimitMs
  }

  private async refresh(operation: AuthOperation): Promise<AuthOperationSnapshot> {
    await this.capture.refresh(operation)
    return operation.snapshot()
  }

  private keepRefreshing(scope: AuthScope, operation: AuthOperation): void {
    const refresh = () => void this.serial(scope, () => this.refresh(operation)).catch(() => {})
    // By the clock a timer may come a moment early, and this one comes only once.
    operation.stopExpiry = after(Math.max(0, operation.expiresAtMs - this.now()) + 1, refresh)
    const { pollMs = 0 } = this.options
    if (pollMs === 0) return
    const poll = () => {
      if (!this.queues.busy(scope.id)) refresh()
    }
    operation.watch(every(pollMs, poll))
  }

  private async save(operation: AuthOperation, accountName: string): Promise<SavedLogin> {
    await this.capture.refresh(operation)
    const { ownerId, accountId, request, login, legacyIdentityProof } = operation
    if (!login) throw new UserFacingError('LOGIN_REQUIRED', operation.message)
    const syncId = randomUUID()
    const summary = await this.options.vault.save(ownerId, {
      accountId,
      platformKey: request.platformKey,
      accountName,
      ...login,
      legacyIdentityProof,
      verifiedAt: new Date(this.now()).toISOString(),
      pendingSync: { id: syncId, ...operation.row },
    })
    operation.saved = { syncId, summary }
    await operation.close()
    return operation.saved
  }

  private async sync(
    operation: AuthOperation,
    saved: SavedLogin,
    syncMetadata: SyncMetadata,
  ): Promise<void> {
    const { vault } = this.options
    const { ownerId, accountId } = operation
    operation.enter('syncing')
    try {
      saved.account = await syncMetadata({
        platformKey: operation.request.platformKey,
        accountId,
        accountName: saved.summary.accountName,
        authType: 'cookie',
        ...operation.row,
      })
      saved.summary = await vault.markSynced(ownerId, accountId, saved.syncId)
      operation.enter('completed')
    } catch (error) {
      operation.enter('syncFailed')
      if (isTerminalConflict(error)) {
        await vault.remove(ownerId, accountId)
        operation.refuse(error.message)
      }
      if (isSignedOut(error)) throw error
    }
  }
}

/** Whether the service will never take the account, so that its login has no use here. */
function isTerminalConflict(error: unknown): error is UserFacingError {
  return (
    error instanceof UserFacingError &&
    ['PLATFORM_ACCOUNT_LIMIT_REACHED', 'ACCOUNT_UNBOUND'].includes(error.code)
  )
}
