import type { IpcMain, IpcMainInvokeEvent } from 'electron'
import { channelError } from '#bridge/channel.ts'
import { isAccountId } from '#bridge/identifiers.ts'
import { QUALIFICATION_PLATFORMS } from '#bridge/platform-abilities.ts'
import {
  parsePlatformAuthArguments,
  parsePlatformAuthRequest,
  PLATFORM_AUTH_CHANNEL,
  PLATFORM_AUTH_FAILURES,
  type BoundAccount,
  type OpenedPlatformPage,
  type PlatformAccountRow,
  type PlatformAuthAnswers,
  type PlatformAuthArguments,
} from '#bridge/platform-auth-channel.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { bridgeReply } from '../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../core/bridge-sender.ts'
import { LoginScopes, type LoginScope } from '../core/login-scopes.ts'
import { assertBindable, syncAccount } from './binding/account-binding.ts'
import { AccountCall, type AccountCallOptions, type ClientUser } from './account-call.ts'
import { probeQualification, type RunQualificationProbe } from './checks/account-qualification.ts'
import { authFailure } from './auth-failures.ts'
import { accountMetadata } from './platform-account-row.ts'
import { ACCOUNT_REQUEST_FAILURES, askService, ServiceRequestError } from './service-request.ts'
import type { PlatformAuthManager, SyncMetadata } from './binding/platform-auth-manager.ts'
import { PLATFORM_PUBLISH_PAGES, type PagePurpose } from './manual-pages/page-addresses.ts'

export interface PlatformAuthBridgeOptions extends SenderRule, AccountCallOptions {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  manager: Pick<
    PlatformAuthManager,
    'start' | 'current' | 'status' | 'complete' | 'cancel' | 'revoke' | 'recoverAccount'
  >
  runQualification: RunQualificationProbe
}

const LOST_ROW = { missing: 'removedMissing', unlisted: 'removedMissing' } as const

/** Offers the console to work with the user's platform accounts. */
export function registerPlatformAuthBridge(options: PlatformAuthBridgeOptions): {
  /** Ends the login of a window that closed or shows the console no longer. */
  detach(senderId: number): void
  dispose(): void
} {
  const bridge = new PlatformAuthBridge(options)
  options.ipc.handle(PLATFORM_AUTH_CHANNEL, (event, value: unknown) =>
    bridgeReply(PLATFORM_AUTH_FAILURES.general, () => bridge.call(event, value)),
  )
  return {
    detach: (senderId) => bridge.detach(senderId),
    dispose() {
      bridge.dispose()
      options.ipc.removeHandler(PLATFORM_AUTH_CHANNEL)
    },
  }
}

type Actions = {
  [A in keyof PlatformAuthArguments]: (
    call: AccountCall,
    args: PlatformAuthArguments[A],
  ) => Promise<PlatformAuthAnswers[A]>
}

class PlatformAuthBridge {
  private readonly options: PlatformAuthBridgeOptions
  private readonly scopes: LoginScopes
  private readonly actions: Actions

  constructor(options: PlatformAuthBridgeOptions) {
    const { manager, publishPages } = options
    this.options = options
    this.scopes = new LoginScopes({
      changedMessage: authFailure('loginChanged').message,
      onEnd({ id }) {
        manager.revoke(id)
        publishPages.revoke(id)
      },
    })
    const sync =
      (call: AccountCall): SyncMetadata =>
      (metadata) =>
        syncAccount(call, metadata)
    this.actions = {
      current: ({ scope }) => manager.current(scope),
      start: (call, request) =>
        manager.start(call.scope, request, () => assertBindable(call, request)),
      replace: (call, args) => this.replace(call, args),
      status: ({ scope }, { operationId }) => manager.status(scope, operationId),
      complete: (call, { operationId, accountName }) =>
        manager.complete(call.scope, operationId, accountName, sync(call)),
      cancel: ({ scope }, { operationId }) => manager.cancel(scope, operationId),
      list: (call) => call.listLogins(),
      restore: (call, { accountId }) => manager.recoverAccount(call.scope, accountId, sync(call)),
      remove: (call, args) => this.remove(call, args),
      openPublisher: (call, args) => this.openPage(call, 'editor', args),
      openQualification: (call, args) => this.openPage(call, 'qualification', args),
      openManager: (call, args) => this.openPage(call, 'management', args),
      openDrafts: (call, args) => this.openPage(call, 'drafts', args),
      probeQualification: (call, args) => this.probe(call, args),
    }
  }

  async call(event: IpcMainInvokeEvent, value: unknown): Promise<unknown> {
    if (!isTrustedSender(event, this.options)) throw channelError(PLATFORM_AUTH_FAILURES.sender)
    const { action, token, args } = parsePlatformAuthRequest(value)
    const { sender } = event
    if (action === 'detach') {
      this.detach(sender.id)
      return null
    }
    const scope = this.scopes.enter(sender.id, token)
    const stillCurrent = () => {
      this.scopes.assertCurrent(scope)
      if (sender.isDestroyed()) throw authFailure('loginChanged')
    }
    const user = await this.identify(scope, stillCurrent)
    return this.perform(action, new AccountCall(this.options, scope, user, stillCurrent), args)
  }

  detach(senderId: number): void {
    this.scopes.end(senderId)
  }

  dispose(): void {
    this.scopes.endAll()
  }

  /** The service decides anew at every call whose token it is. */
  private async identify(scope: LoginScope, stillCurrent: () => void): Promise<ClientUser> {
    const { token, windowId } = scope
    let user: unknown
    try {
      user = await askService(this.options, { path: '/auth/me', token }, ACCOUNT_REQUEST_FAILURES)
    } catch (error) {
      const expired = error instanceof ServiceRequestError && error.status === 401
      if (expired && this.scopes.find(windowId) === scope) this.detach(windowId)
      throw error
    }
    stillCurrent()
    if (!isRecord(user) || !isAccountId(user.id) || user.role !== 'client') {
      throw authFailure('notClient')
    }
    this.scopes.bindOwner(scope, user.id)
    const { platformAccountLimit: limit } = user
    return { ownerId: user.id, accountLimit: isWhole(limit, 1, 100) ? limit : 1 }
  }

  private perform<A extends keyof Actions>(
    action: A,
    call: AccountCall,
    args: unknown,
  ): Promise<PlatformAuthAnswers[A]> {
    return this.actions[action](call, parsePlatformAuthArguments(action, args))
  }

  private async replace(call: AccountCall, { rowId, requestId }: PlatformAuthArguments['replace']) {
    const row = await call.findRow(rowId, { missing: 'replacedMissing', unlisted: 'listUnusable' })
    if (row.status === 'unbound') throw authFailure('replacedUnbound')
    if (!(await call.findLogin(row))) throw authFailure('replacedElsewhere')
    return this.options.manager.start(call.scope, {
      platformKey: row.platformKey,
      requestId,
      freshProfile: true,
      replaceRowId: row.id,
      replaceAccountId: row.accountId,
    })
  }

  private async remove(call: AccountCall, { rowId }: PlatformAuthArguments['remove']) {
    const row = await call.findRow(rowId, LOST_ROW)
    // The answer to an earlier unbind was lost. With the list read, the login has gone too.
    if (row.status === 'unbound') return row
    if (!(await call.keepsLogin(row))) throw authFailure('removedElsewhere')
    await call.endWork(row.accountId)
    const unbound = await this.unbind(call, row).catch(async (error: unknown) => {
      // It may have been carried out all the same.
      const current = await call.findRow(rowId, LOST_ROW).catch(() => undefined)
      if (current?.status !== 'unbound') throw error
      return current
    })
    await call.forget(row.accountId)
    return unbound
  }

  private async unbind(call: AccountCall, row: PlatformAccountRow): Promise<PlatformAccountRow> {
    const path = `/platform-accounts/${encodeURIComponent(row.id)}/unbind`
    const unbound = accountMetadata(await call.ask({ path, method: 'POST' }))
    const matches =
      unbound.id === row.id &&
      unbound.accountId === row.accountId &&
      unbound.platformKey === row.platformKey &&
      unbound.status === 'unbound'
    if (!matches) throw authFailure('unbindMismatch')
    return unbound
  }

  private async openPage(
    call: AccountCall,
    purpose: PagePurpose,
    { rowId, ...expected }: Pick<BoundAccount, 'rowId'> & Partial<BoundAccount>,
  ): Promise<OpenedPlatformPage> {
    const row = await call.findRow(rowId, { missing: 'accountMissing', unlisted: 'listInvalid' })
    const { accountId = row.accountId, platformKey = row.platformKey } = expected
    if (row.accountId !== accountId || row.platformKey !== platformKey) {
      throw authFailure('taskAccountChanged')
    }
    const { qualification } = PLATFORM_PUBLISH_PAGES[platformKey]
    if (purpose === 'qualification' && !qualification) throw authFailure('examMissing')
    return this.options.publishPages.open(call.scope, row, call.stillCurrent, { purpose })
  }

  private async probe(call: AccountCall, { rowId }: PlatformAuthArguments['probeQualification']) {
    const row = await call.findRow(rowId, { missing: 'accountMissing', unlisted: 'listInvalid' })
    if (!QUALIFICATION_PLATFORMS.includes(row.platformKey)) throw authFailure('probeMissing')
    return probeQualification(call, row, this.options.runQualification)
  }
}
