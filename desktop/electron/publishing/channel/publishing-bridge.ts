import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import { channelError } from '#bridge/channel.ts'
import { isPublishId } from '#bridge/identifiers.ts'
import { PUBLISHING_CHANNEL, PUBLISHING_FAILURES } from '#bridge/publishing-channel.ts'
import { parsePublishingRequest, type PublishingRequest } from '#bridge/publishing-requests.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { bridgeReply } from '../../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../../core/bridge-sender.ts'
import type { HttpFetch } from '../../core/http.ts'
import { LoginScopes, type LoginScope } from '../../core/login-scopes.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { isUnanswered, publishFail } from '../publishing-error.ts'
import {
  performAction,
  queueOf,
  recheckRemotely,
  startRemotely,
  type PublishingServices,
  type RemoteCommand,
} from './publishing-actions.ts'
import { createServiceRequest } from './service-request.ts'

export interface PublishingBridgeOptions extends SenderRule, PublishingServices {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  apiBase: string
  fetch: HttpFetch
  resolveSender: (windowId: number) => WebContents | undefined
}

/** Who calls, and what the call is going to do. */
interface Caller {
  sender: WebContents
  token: unknown
  /** It starts or stops unattended work; of such calls only a login's latest counts. */
  steersQueue: boolean
  /** Posts would go out without a person's click. */
  isAutomatic: boolean
  /** It only ends work of this login, which must not depend on the service. */
  mayBeOffline?: boolean
  command?: RemoteCommand
}

const LOGIN_CHANGED = '登录账号已变化，请重新打开审核'
const isRemoteKind = oneOf(['start-publishing', 'pause-publishing', 'recheck-publishing-result'])

/** The only door to publishing, for the console and for the service's commands alike. */
export function registerPublishingBridge(options: PublishingBridgeOptions): PublishingBridge {
  const bridge = new PublishingBridge(options)
  options.ipc.handle(PUBLISHING_CHANNEL, (event, value: unknown) =>
    bridgeReply(PUBLISHING_FAILURES.general, () => bridge.call(event, value)),
  )
  return bridge
}

class PublishingBridge {
  private readonly options: PublishingBridgeOptions
  private readonly scopes: LoginScopes
  private readonly latestQueueCommand = new WeakMap<LoginScope, Caller>()

  constructor(options: PublishingBridgeOptions) {
    this.options = options
    this.scopes = new LoginScopes({
      changedMessage: LOGIN_CHANGED,
      onEnd({ id }) {
        options.queue?.detach(id)
        options.manager.detach(id)
      },
    })
  }

  async call(event: IpcMainInvokeEvent, value: unknown): Promise<unknown> {
    if (!isTrustedSender(event, this.options)) throw channelError(PUBLISHING_FAILURES.sender)
    const { sender } = event
    const request = parsePublishingRequest(value)
    if (request.action === 'detach') {
      this.detach(sender.id)
      return null
    }
    const mayBeOffline = request.action === 'close'
    const caller = { sender, token: request.token, mayBeOffline, ...intentOf(request) }
    return this.admit(caller, (context) => performAction(this.options, context, request))
  }

  /** Runs a command of the service as if its window had called. True when it has had its effect. */
  async control(kind: string, windowId: number, command: RemoteCommand): Promise<boolean> {
    const { options } = this
    const sender = options.resolveSender(windowId)
    if (!isRemoteKind(kind) || command.signal.aborted || !sender || sender.isDestroyed())
      return false
    if (!isTrustedSender({ sender, senderFrame: sender.mainFrame }, options)) {
      throw channelError(PUBLISHING_FAILURES.sender)
    }
    const isAutomatic = kind === 'start-publishing'
    const steersQueue = kind !== 'recheck-publishing-result'
    const caller = { sender, token: command.token, steersQueue, isAutomatic, command }
    return this.admit(caller, async (context) => {
      if (kind === 'start-publishing') return startRemotely(options, context, command)
      if (kind === 'pause-publishing') return !(await queueOf(options).stop(context)).enabled
      return recheckRemotely(options, context, command)
    })
  }

  /** How the queue does, for the heartbeat of the window in which its owner is signed in. */
  health(windowId: number, ownerId: string): unknown {
    const isOwn = this.scopes.find(windowId)?.ownerId === ownerId
    return isOwn ? this.options.queue?.health(ownerId) : undefined
  }

  /** Ends the login of a window that closed or shows the console no longer. */
  detach(windowId: number): void {
    this.scopes.end(windowId)
  }

  dispose(): void {
    const { ipc, queue, manager } = this.options
    this.scopes.endAll()
    ipc.removeHandler(PUBLISHING_CHANNEL)
    queue?.dispose()
    manager.dispose()
  }

  private async admit<T>(
    caller: Caller,
    work: (context: PublishingContext) => Promise<T>,
  ): Promise<T> {
    const scope = this.scopes.enter(caller.sender.id, caller.token)
    if (caller.steersQueue) this.latestQueueCommand.set(scope, caller)
    const context = await this.identify(scope, caller)
    if (caller.isAutomatic && context.reviewRequired) {
      publishFail(
        'PUBLISH_MANUAL_CONFIRM_REQUIRED',
        '此账号已开启发布前人工确认，请选择人工审核后再启动',
      )
    }
    this.options.manager.attach(context)
    if (caller.steersQueue && this.latestQueueCommand.get(scope) !== caller) {
      publishFail('QUEUE_COMMAND_CHANGED', '队列操作已被最新操作替代')
    }
    return work(context)
  }

  /** The service decides anew at every call whose token it is. */
  private async identify(
    scope: LoginScope,
    { sender, command, mayBeOffline }: Caller,
  ): Promise<PublishingContext> {
    const { apiBase, fetch } = this.options
    const assertCurrent = (): void => {
      this.scopes.assertCurrent(scope)
      if (sender.isDestroyed()) publishFail('SESSION_CHANGED', LOGIN_CHANGED)
    }
    const end = (): void => this.detach(scope.windowId)
    const { token } = scope
    const request = createServiceRequest({ apiBase, fetch, token, assertCurrent, onExpired: end })

    const user = await request('/auth/me').catch((error: unknown) => {
      const { ownerId } = scope
      if (!mayBeOffline || ownerId === undefined || !isUnanswered(error)) throw error
      return { id: ownerId, role: 'client' }
    })
    assertCurrent()
    if (!isRecord(user) || !isPublishId(user.id) || user.role !== 'client') {
      end()
      publishFail('CLIENT_REQUIRED', '请使用客户端账号登录')
    }
    if (command && (command.signal.aborted || command.ownerId !== user.id)) {
      publishFail('SESSION_CHANGED', '远程指令的登录身份已变化')
    }
    try {
      this.scopes.bindOwner(scope, user.id)
    } catch (error) {
      end()
      throw error
    }
    const reviewRequired = user.manualPublishConfirm !== false
    return { ownerId: user.id, scopeId: scope.id, apiBase, request, assertCurrent, reviewRequired }
  }
}

function intentOf(request: PublishingRequest): Pick<Caller, 'steersQueue' | 'isAutomatic'> {
  const { action } = request
  const takesMode = action === 'queueStart' || action === 'approve'
  const isAutomatic = takesMode && request.options?.mode === 'automatic'
  return {
    isAutomatic,
    steersQueue: isAutomatic || action === 'queueStart' || action === 'queueStop',
  }
}
