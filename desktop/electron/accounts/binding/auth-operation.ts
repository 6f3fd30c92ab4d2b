import { randomUUID } from 'node:crypto'
import type {
  AuthOperationSnapshot,
  AuthOperationStatus,
  AuthRequest,
  CredentialSummary,
  PlatformAccountRow,
} from '#bridge/platform-auth-channel.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import type { LegacyIdentityProof } from '../vault/credential-record.ts'
import type { AuthWindowHandle } from './platform-auth-window.ts'

/** What an authorisation can come to, each with the words for the user. */
const STEPS = {
  opened: ['waiting', '授权窗口已打开，请在窗口中完成登录，系统会自动检测登录状态。'],
  unidentified: [
    'waiting',
    '已收到登录凭证，但尚无法核对媒体账号身份；请在授权窗口选择账号后继续，原账号保持不变',
  ],
  captured: ['ready', '已检测到登录凭证，授权窗口已关闭，正在完成绑定'],
  syncing: ['syncing', '本机凭证已保存，正在同步账号信息'],
  syncFailed: ['sync_failed', '本机凭证已保存，账号信息同步失败，请重试同步'],
  savedTooLate: ['sync_failed', '本机凭证已保存，请重新登录后同步账号'],
  completed: ['completed', '账号绑定成功'],
  cancelled: ['cancelled', '授权已取消'],
  abandoned: ['cancelled', '授权窗口已关闭，登录尚未完成，请重新授权'],
  timedOut: ['timeout', '授权已超时，请重新打开登录窗口'],
  failed: ['error', '无法读取授权窗口，请重新授权'],
} as const satisfies Record<string, readonly [status: AuthOperationStatus, message: string]>

/** A login that was seen in the window and is stored nowhere yet. */
interface CapturedLogin {
  cookies: BrowserCookie[]
  /** The media account, where the platform itself named it. */
  providerIdentity?: string
}

/** What is left of the login once this computer keeps it. */
export interface SavedLogin {
  syncId: string
  summary: CredentialSummary
  /** The service's row, once the service has confirmed the account. */
  account?: PlatformAccountRow
}

/**
 * One authorisation, from its window to the account that the service knows. The user, the window and the
 * end of the console's login can end it between any two steps of the manager.
 */
export class AuthOperation {
  readonly id = randomUUID()
  readonly ownerId: string
  readonly request: AuthRequest
  readonly accountId: string
  readonly expiresAtMs: number

  status: AuthOperationStatus = 'starting'
  message = '正在打开授权窗口...'
  windowClosed = false
  window: AuthWindowHandle | undefined
  /** The stored login that the window began with. */
  seedCookies: readonly BrowserCookie[] = []
  login: CapturedLogin | undefined
  legacyIdentityProof: LegacyIdentityProof | undefined
  profileName: string | undefined
  saved: SavedLogin | undefined
  stopExpiry = (): void => {}

  private watches: (() => void)[] = []

  constructor(ownerId: string, request: AuthRequest, expiresAtMs: number) {
    this.ownerId = ownerId
    this.request = request
    this.accountId = request.accountId ?? randomUUID()
    this.expiresAtMs = expiresAtMs
  }

  /** The user still has to sign in. */
  get awaitsLogin(): boolean {
    return this.status === 'starting' || this.status === 'waiting'
  }

  /** Nothing is stored yet, and it may still be. */
  get pending(): boolean {
    return this.awaitsLogin || this.status === 'ready'
  }

  /** Keeps others from binding on the same platform. */
  get active(): boolean {
    return this.pending || this.status === 'syncing' || this.status === 'sync_failed'
  }

  /** The service's row that the login belongs to or replaces, unless the account is new. */
  get row(): Pick<AuthRequest, 'rowId' | 'replaceRowId' | 'replaceAccountId'> {
    const { rowId, replaceRowId, replaceAccountId } = this.request
    return { rowId, replaceRowId, replaceAccountId }
  }

  enter(step: keyof typeof STEPS, message: string = STEPS[step][1]): void {
    this.status = STEPS[step][0]
    this.message = message
  }

  async end(step: 'abandoned' | 'timedOut' | 'failed', message?: string): Promise<void> {
    this.enter(step, message)
    await this.close()
  }

  /** A stored login stays: the service may know its account already. */
  async revoke(): Promise<void> {
    if (!this.saved) this.enter('cancelled')
    await this.close()
  }

  /** The service won't have the account, and its login is gone from this computer. */
  refuse(message: string): void {
    this.saved = undefined
    this.enter('failed', message)
  }

  /** Adds what runs only until the login is there. */
  watch(stop: () => void): void {
    this.watches.push(stop)
  }

  stopWatching(): void {
    for (const stop of this.watches.splice(0)) stop()
  }

  /** Releases all that the operation holds but its result. */
  async close(): Promise<void> {
    this.stopWatching()
    this.stopExpiry()
    this.seedCookies = []
    this.login = undefined
    this.legacyIdentityProof = undefined
    await this.closeWindow()
  }

  /** Closes the window and wipes its browser session. */
  async closeWindow(): Promise<void> {
    const { window } = this
    this.window = undefined
    this.windowClosed = true
    try {
      window?.close()
    } catch {
      // Its session must be wiped all the same.
    }
    await window?.dispose().catch(() => {})
  }

  snapshot(): AuthOperationSnapshot {
    const { request, profileName, saved } = this
    return {
      operationId: this.id,
      accountId: this.accountId,
      platformKey: request.platformKey,
      status: this.status,
      ...(request.replaceRowId !== undefined && { replacingRowId: request.replaceRowId }),
      ...(profileName && { profileName }),
      expiresAt: new Date(this.expiresAtMs).toISOString(),
      message: this.message,
      windowClosed: this.windowClosed,
      ...(saved && { credential: { ...saved.summary } }),
      ...(saved?.account && { account: { ...saved.account } }),
    }
  }
}
