import { randomUUID } from 'node:crypto'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { sha256 } from './digest.ts'

/** The work of one window under one console login, within one channel. */
export interface LoginScope {
  readonly id: string
  readonly windowId: number
  readonly token: string
  /** Aborts when the login ends: the user signed out or changed, or the window went away. */
  readonly signal: AbortSignal
  /** The user whom the service named for the token; known after the first check. */
  readonly ownerId: string | undefined
}

interface HeldScope extends LoginScope {
  readonly digest: string
  readonly ending: AbortController
  ownerId: string | undefined
}

export interface LoginScopesOptions {
  /** The channel's words for a call that a change of login overtook. */
  changedMessage: string
  /** Releases what the scope's work holds: windows, jobs, leases. */
  onEnd?: (scope: LoginScope) => void
}

/**
 * The login scopes of one channel, at most one for each window. Another token ends the window's
 * former scope first, so that nothing begun for one user can report to the next.
 */
export class LoginScopes {
  private readonly options: LoginScopesOptions
  private readonly scopes = new Map<number, HeldScope>()

  constructor(options: LoginScopesOptions) {
    this.options = options
  }

  /** The window's scope for this token; an invalid token is refused before anything changes. */
  enter(windowId: number, token: unknown): LoginScope {
    const digest = tokenDigest(token)
    if (digest === null) throw new UserFacingError('SESSION_EXPIRED', '请重新登录客户端')
    const held = this.scopes.get(windowId)
    if (held?.digest === digest) return held
    this.end(windowId)
    const ending = new AbortController()
    const scope: HeldScope = {
      id: randomUUID(),
      windowId,
      token: token as string,
      digest,
      ending,
      signal: ending.signal,
      ownerId: undefined,
    }
    this.scopes.set(windowId, scope)
    return scope
  }

  find(windowId: number): LoginScope | undefined {
    return this.scopes.get(windowId)
  }

  /** Every wait is followed by this test: the login may have changed meanwhile. */
  assertCurrent(scope: LoginScope): void {
    if (this.scopes.get(scope.windowId) !== scope) throw this.changed(this.options.changedMessage)
  }

  /** The first verified user owns the scope; another one under the same token is refused. */
  bindOwner(scope: LoginScope, ownerId: string, changedMessage = '登录身份已变化'): void {
    this.assertCurrent(scope)
    const held = scope as HeldScope
    held.ownerId ??= ownerId
    if (held.ownerId !== ownerId) throw this.changed(changedMessage)
  }

  end(windowId: number): void {
    const scope = this.scopes.get(windowId)
    if (!scope) return
    this.scopes.delete(windowId)
    scope.ending.abort(this.changed(this.options.changedMessage))
    this.options.onEnd?.(scope)
  }

  endAll(): void {
    for (const windowId of this.scopes.keys()) this.end(windowId)
  }

  private changed(message: string): UserFacingError {
    return new UserFacingError('SESSION_CHANGED', message)
  }
}

/** The name of a login that may be kept and compared, or null for what can't be a token. */
export function tokenDigest(token: unknown): string | null {
  return typeof token === 'string' && /^\S{8,8192}$/u.test(token) ? sha256(token) : null
}
