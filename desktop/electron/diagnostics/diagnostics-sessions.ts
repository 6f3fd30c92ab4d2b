import type { WebContents } from 'electron'
import { isRecord, isText } from '#bridge/shapes.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { failuresFrom } from '../core/failure-table.ts'
import type { HttpFetch } from '../core/http.ts'
import { LoginScopes, tokenDigest, type LoginScope } from '../core/login-scopes.ts'
import type { OperationContext } from '../core/operation-context.ts'
import { discardBody, readJson } from '../core/response-body.ts'
import { deadline } from '../core/timers.ts'
import {
  desktopConnectionHeaders,
  type ClientInfo,
  type ConnectionHealth,
} from '../link/connection-info.ts'

const CHANGED_MESSAGE = '登录账号已变化，请重新收集'

const IDENTITY_FAILURES = {
  unreachable: ['CLOUD_UNAVAILABLE', '无法验证客户端身份，请连接网络后重试'],
  unavailable: ['CLOUD_UNAVAILABLE', '暂时无法验证客户端身份，连接恢复后将自动重试'],
  expired: ['SESSION_EXPIRED', '登录已失效，请重新登录客户端'],
  unreadable: ['INVALID_SERVER_RESPONSE', '身份验证响应无效'],
  notClient: ['CLIENT_REQUIRED', '请使用客户端账号登录'],
} as const

const IDENTITY_MS = 12_000
const REPLY_LIMIT_BYTES = 1024 * 1024

export interface DiagnosticsSessionsOptions {
  apiBase: string
  clientInfo: ClientInfo
  connection: (windowId: number, token: string) => ConnectionHealth | undefined
  fetch: HttpFetch
  onEnd: (windowId: number) => void
}

/** A window's login that the service has confirmed as a client account. */
export type VerifiedLogin = LoginScope & { readonly ownerId: string }

/** Whose window work belongs to. Work without a token belongs to whoever is signed in there. */
export type WorkOrigin = Pick<OperationContext, 'windowId' | 'tokenDigest'>

/** Knows for which login of which window the host may report. */
export class DiagnosticsSessions {
  private readonly options: DiagnosticsSessionsOptions
  private readonly scopes: LoginScopes
  private readonly verifications = new WeakMap<LoginScope, Promise<void>>()

  constructor(options: DiagnosticsSessionsOptions) {
    this.options = options
    this.scopes = new LoginScopes({
      changedMessage: CHANGED_MESSAGE,
      onEnd: ({ windowId }) => options.onEnd(windowId),
    })
  }

  /** The window's login for the token. Asks the service once, so that later calls work offline. */
  async identify(
    sender: Pick<WebContents, 'id' | 'isDestroyed'>,
    token: unknown,
  ): Promise<VerifiedLogin> {
    const scope = this.scopes.enter(sender.id, token)
    const assertCurrent = () => {
      this.scopes.assertCurrent(scope)
      if (sender.isDestroyed()) throw new UserFacingError('SESSION_CHANGED', CHANGED_MESSAGE)
    }
    if (scope.ownerId === undefined) {
      const verification =
        this.verifications.get(scope) ??
        this.verify(scope, assertCurrent).finally(() => this.verifications.delete(scope))
      this.verifications.set(scope, verification)
      await verification
      assertCurrent()
    }
    return scope as VerifiedLogin
  }

  /** The confirmed login that the work belongs to, if it is still the window's. */
  find({ windowId, tokenDigest: digest }: WorkOrigin): VerifiedLogin | undefined {
    const scope = this.scopes.find(windowId)
    if (scope?.ownerId === undefined) return undefined
    const belongs = digest === undefined || digest === tokenDigest(scope.token)
    return belongs ? (scope as VerifiedLogin) : undefined
  }

  end(windowId: number): void {
    this.scopes.end(windowId)
  }

  endAll(): void {
    this.scopes.endAll()
  }

  private async verify(scope: LoginScope, assertCurrent: () => void): Promise<void> {
    const reply = await this.askIdentity(scope).catch((error: unknown) => {
      assertCurrent()
      throw identityError('unreachable', error)
    })
    if (!reply.ok) {
      await discardBody(reply)
      assertCurrent()
      if (reply.status !== 401 && reply.status !== 403) throw identityError('unavailable')
      this.end(scope.windowId)
      throw identityError('expired')
    }
    const user = await readJson(reply, REPLY_LIMIT_BYTES).catch((error: unknown) => {
      assertCurrent()
      throw identityError('unreadable', error)
    })
    assertCurrent()
    if (!isRecord(user) || !isText(user.id, 1, Infinity) || user.role !== 'client') {
      this.end(scope.windowId)
      throw identityError('notClient')
    }
    this.scopes.bindOwner(scope, user.id)
  }

  private askIdentity({ windowId, token, signal }: LoginScope): Promise<Response> {
    const { apiBase, clientInfo, connection, fetch } = this.options
    return fetch(`${apiBase}/api/auth/me`, {
      headers: {
        Authorization: `Bearer ${token}`,
        'X-VYR-Client': 'desktop',
        ...desktopConnectionHeaders(clientInfo, connection(windowId, token)),
      },
      redirect: 'manual',
      signal: deadline(IDENTITY_MS, signal),
    })
  }
}

const identityError = failuresFrom(IDENTITY_FAILURES)
