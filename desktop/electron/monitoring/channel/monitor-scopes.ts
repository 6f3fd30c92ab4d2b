import type { WebContents } from 'electron'
import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { HttpFetch } from '../../core/http.ts'
import { LoginScopes, tokenDigest, type LoginScope } from '../../core/login-scopes.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { EngineLogins } from '../../engines/logins/engine-login-types.ts'
import { monitorExecutionBlock } from '../../publishing/queue/publishing-device-session.ts'
import type { MonitorContext } from '../monitor-context.ts'
import type { MonitorQueue } from '../queue/monitor-queue.ts'
import type { MonitorScheduler } from '../queue/monitor-scheduler.ts'
import type { MonitorControl } from '../remote/monitor-control.ts'
import type { MonitorManager } from '../runs/monitor-manager.ts'
import { createMonitorRequest } from './monitor-request.ts'

const CHANGED = '登录账号或监控 Key 已变化'

export interface MonitorServices {
  manager: MonitorManager
  engines: EngineLogins
  queue: MonitorQueue
  scheduler: MonitorScheduler
  control: MonitorControl
}

export interface MonitorScopesOptions extends MonitorServices {
  apiBase: string
  fetch: HttpFetch
}

export interface Caller {
  sender: WebContents
  token: unknown
  /** Given by the calls that are about runs, and so need a monitor source. */
  source?: { monitorApiKey: unknown }
}

export interface ChannelContext extends MonitorContext {
  /** Why this login may look at and stop work but start none; empty when it may. */
  executionBlock: string
}

/** The source of a scope: the digest of the key as it was given, and what that turned out to mean. */
interface Source {
  inputHash: string
  keyHash?: string
}

/** A call that is bound to its scope, and not yet verified by the service. */
interface BoundCall extends Pick<MonitorContext, 'request' | 'assertCurrent'> {
  scope: LoginScope
  monitorApiKey: string | undefined
}

/** Binds calls to a window's login and monitor source, and ends all work of one that has changed. */
export class MonitorScopes {
  private readonly options: MonitorScopesOptions
  private readonly scopes: LoginScopes
  private readonly sources = new WeakMap<LoginScope, Source>()

  constructor(options: MonitorScopesOptions) {
    const { control, queue, scheduler, manager } = options
    this.options = options
    this.scopes = new LoginScopes({
      changedMessage: CHANGED,
      onEnd({ id }) {
        for (const service of [control, queue, scheduler, manager]) service.detach(id)
      },
    })
  }

  /** The service decides anew at every call whose token it is and which source it means. */
  async identify(caller: Caller): Promise<ChannelContext> {
    const call = this.bind(caller)
    const { scope, monitorApiKey } = call
    const user = await call.request('/auth/me')
    call.assertCurrent()
    if (!isRecord(user) || !nativeId(user.id) || user.role !== 'client') {
      this.endWith(scope, 'CLIENT_REQUIRED', '请使用客户端账号登录')
    }
    if ((scope.ownerId ?? user.id) !== user.id) {
      this.endWith(scope, 'SESSION_CHANGED', '登录身份已变化')
    }
    this.scopes.bindOwner(scope, user.id)
    // Results of remote commands are delivered also by a login that has no source.
    await this.options.control.attach(this.contextOf(call, user.id))
    call.assertCurrent()

    const source = this.sources.get(scope)
    if (source && monitorApiKey !== undefined) {
      const usesSavedKey = monitorApiKey === '' && !user.loginWebAccountId
      const keyHash = usesSavedKey ? await this.savedKeyHash(call) : source.inputHash
      if ((source.keyHash ?? keyHash) !== keyHash) this.endWith(scope, 'SESSION_CHANGED', CHANGED)
      source.keyHash = keyHash
    }
    return { ...this.contextOf(call, user.id), executionBlock: monitorExecutionBlock(user) }
  }

  /** The context of a scope that the service has verified before, without asking it again. */
  recall(caller: Caller): MonitorContext | undefined {
    const call = this.bind(caller)
    const { ownerId } = call.scope
    const isKnown = ownerId !== undefined && this.sources.get(call.scope)?.keyHash !== undefined
    return isKnown ? this.contextOf(call, ownerId) : undefined
  }

  end(windowId: number): void {
    this.scopes.end(windowId)
  }

  endAll(): void {
    this.scopes.endAll()
  }

  private bind({ sender, token, source }: Caller): BoundCall {
    if (tokenDigest(token) === null) engineFail('SESSION_EXPIRED', '请重新登录客户端')
    const monitorApiKey = source && parseKey(source.monitorApiKey)
    const scope = this.enter(sender.id, token, monitorApiKey)
    const assertCurrent = (): void => {
      this.scopes.assertCurrent(scope)
      if (sender.isDestroyed()) engineFail('SESSION_CHANGED', CHANGED)
    }
    const { apiBase, fetch } = this.options
    const request = createMonitorRequest({
      apiBase,
      fetch,
      scope,
      monitorApiKey,
      assertCurrent,
      endScope: () => this.end(sender.id),
      stopWork: (refusal) => this.stopWork(scope, refusal),
    })
    return { scope, monitorApiKey, request, assertCurrent }
  }

  /** Another key ends the scope as another token does. */
  private enter(windowId: number, token: unknown, monitorApiKey: string | undefined): LoginScope {
    const scope = this.scopes.enter(windowId, token)
    if (monitorApiKey === undefined) return scope
    const inputHash = sha256(monitorApiKey)
    const source = this.sources.get(scope) ?? { inputHash }
    this.sources.set(scope, source)
    if (source.inputHash === inputHash) return scope
    this.end(windowId)
    return this.enter(windowId, token, monitorApiKey)
  }

  private contextOf({ scope, request, assertCurrent }: BoundCall, ownerId: string): MonitorContext {
    return {
      ownerId,
      scopeId: scope.id,
      senderId: scope.windowId,
      keyHash: this.sources.get(scope)?.keyHash ?? '',
      request,
      assertCurrent,
      recoveryPaused: () => this.options.control.paused(ownerId),
    }
  }

  private async savedKeyHash({ scope, request, assertCurrent }: BoundCall): Promise<string> {
    const settings = await request('/desktop/monitor-settings')
    assertCurrent()
    const { source, configured, monitorApiKeyPrefix: prefix } = membersOf(settings)
    const hasPrefix = typeof prefix === 'string' && /^[\w.-]{6,32}$/u.test(prefix)
    if (source === 'saved' && configured === true && hasPrefix) return sha256(`saved:${prefix}`)
    this.options.scheduler.detach(scope.id)
    this.stopWork(scope)
    engineFail('MONITOR_KEY_REQUIRED', '请先关联网页用户或保存有效的 VYR监控 API Key')
  }

  private stopWork({ id }: LoginScope, refusal?: unknown): void {
    this.options.queue.detach(id, refusal)
    this.options.manager.stop(id)
  }

  private endWith(scope: LoginScope, code: string, message: string): never {
    this.end(scope.windowId)
    engineFail(code, message)
  }
}

function parseKey(key: unknown): string {
  if (typeof key === 'string' && /^(?:\S{8,512})?$/u.test(key)) return key
  engineFail('MONITOR_KEY_REQUIRED', '请先保存有效的 VYR监控 API Key')
}
