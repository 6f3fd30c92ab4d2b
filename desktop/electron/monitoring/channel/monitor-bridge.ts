import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import { channelError } from '#bridge/channel.ts'
import { MONITOR_CHANNEL, MONITOR_FAILURES } from '#bridge/monitor-channel.ts'
import { parseMonitorRequest } from '#bridge/monitor-requests.ts'
import { oneOf } from '#bridge/shapes.ts'
import { bridgeReply } from '../../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../../core/bridge-sender.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import { codeOf } from '../failures.ts'
import { isControlKind } from '../monitor-commands.ts'
import { planRows } from '../monitor-context.ts'
import { requestPlans } from '../queue/monitor-plans.ts'
import { performEngineAction, performRunAction, withJobs } from './monitor-actions.ts'
import { MonitorScopes, type ChannelContext, type MonitorScopesOptions } from './monitor-scopes.ts'

export interface MonitorBridgeOptions extends SenderRule, MonitorScopesOptions {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  resolveSender: (windowId: number) => WebContents | undefined
}

type Origin = Pick<IpcMainInvokeEvent, 'sender' | 'senderFrame'>

/** The service's commands bring no key: theirs is the source that it knows for the account. */
const OWN_SOURCE = { monitorApiKey: '' }
const needsNoSource = oneOf(['check-monitor-engines', 'collect-monitor-scenes'])

/** The only door to monitoring: for the console, the scheduler and the service's commands alike. */
export function registerMonitorBridge(options: MonitorBridgeOptions): MonitorBridge {
  const bridge = new MonitorBridge(options)
  options.ipc.handle(MONITOR_CHANNEL, (event, value: unknown) =>
    bridgeReply(MONITOR_FAILURES.general, () => bridge.call(event, value)),
  )
  return bridge
}

class MonitorBridge {
  private readonly options: MonitorBridgeOptions
  private readonly scopes: MonitorScopes

  constructor(options: MonitorBridgeOptions) {
    this.options = options
    this.scopes = new MonitorScopes(options)
  }

  async call(origin: Origin, value: unknown): Promise<unknown> {
    const { options, scopes } = this
    this.assertTrusted(origin)
    const { sender } = origin
    const request = parseMonitorRequest(value)
    const { token, monitorApiKey } = request
    if (request.action === 'detach') {
      this.detach(sender.id)
      return null
    }
    if (request.action === 'engines') {
      return options.engines.list(await scopes.identify({ sender, token }))
    }
    if ('engine' in request) {
      return performEngineAction(options, await scopes.identify({ sender, token }), request)
    }

    const caller = { sender, token, source: { monitorApiKey } }
    // A batch can be watched and stopped while the service is away.
    const known = scopes.recall(caller)
    if (known && request.action === 'queueStatus') return options.queue.status(known)
    if (known && request.action === 'queueStop') return options.queue.stop(known)
    const tick = async () =>
      this.call(originOf(sender), { action: 'scheduleTick', token, monitorApiKey })
    return performRunAction(options, await scopes.identify(caller), request, tick)
  }

  /** Admits a command of the service as if its window had called. True when it is recorded. */
  async control(kind: string, windowId: number, command: ControlCommandContext): Promise<boolean> {
    const { control } = this.options
    const sender = this.findSender(windowId)
    if (!isControlKind(kind) || command.signal.aborted || !sender) return false
    const context = await this.enter(sender, command.token, !needsNoSource(kind))
    if (context.ownerId !== command.ownerId || command.signal.aborted) {
      engineFail('SESSION_CHANGED', '远程监控登录已变化')
    }
    try {
      if (context.executionBlock && !needsNoSource(kind) && kind !== 'pause-monitoring') {
        engineFail('MONITOR_DEVICE_MISMATCH', context.executionBlock)
      }
      return await control.accept(context, kind, command)
    } catch (error) {
      return control.rejected(context, kind, command, error)
    }
  }

  /** Brings jobs and plans up to date before the heartbeat tells of them. */
  async refreshStatus(
    windowId: number,
    { ownerId, token }: Pick<ControlCommandContext, 'ownerId' | 'token'>,
  ): Promise<void> {
    const sender = this.findSender(windowId)
    if (!sender) return
    const context = await this.enter(sender, token, true).catch((error: unknown) => {
      if (codeOf(error) !== 'MONITOR_KEY_REQUIRED') throw error
      return this.enter(sender, token, false)
    })
    if (context.ownerId !== ownerId) engineFail('SESSION_CHANGED', '登录已变化')
    if (!context.jobs || context.executionBlock) return
    const plans = planRows(await requestPlans(context))
    this.options.control.plans(context, plans)
  }

  /** Ends the login of a window that closed or shows the console no longer. */
  detach(windowId: number): void {
    this.scopes.end(windowId)
  }

  dispose(): void {
    this.scopes.endAll()
    this.options.ipc.removeHandler(MONITOR_CHANNEL)
    this.options.manager.dispose()
  }

  private async enter(
    sender: WebContents,
    token: string,
    needsSource: boolean,
  ): Promise<ChannelContext> {
    this.assertTrusted(originOf(sender))
    if (!needsSource) return this.scopes.identify({ sender, token })
    return withJobs(this.options, await this.scopes.identify({ sender, token, source: OWN_SOURCE }))
  }

  private findSender(windowId: number): WebContents | undefined {
    const { allowedSenders, resolveSender } = this.options
    const sender = allowedSenders.has(windowId) ? resolveSender(windowId) : undefined
    return sender?.isDestroyed() ? undefined : sender
  }

  private assertTrusted(origin: Origin): void {
    if (!isTrustedSender(origin, this.options)) throw channelError(MONITOR_FAILURES.sender)
  }
}

function originOf(sender: WebContents): Origin {
  return { sender, senderFrame: sender.mainFrame }
}
