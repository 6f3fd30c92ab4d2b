import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import { channelError } from '#bridge/channel.ts'
import {
  MONITOR_TRAINING_CHANNEL,
  MONITOR_TRAINING_FAILURES,
} from '#bridge/monitor-training-channel.ts'
import { parseTrainingRequest, type TrainingAction } from '#bridge/monitor-training-requests.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { bridgeReply } from '../../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../../core/bridge-sender.ts'
import type { HttpFetch } from '../../core/http.ts'
import { LoginScopes } from '../../core/login-scopes.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { EngineLogins } from '../../engines/logins/engine-login-types.ts'
import { performLoginAction } from '../engine-access.ts'
import { codeOf } from '../failures.ts'
import type { CallContext } from '../monitor-context.ts'
import type { MonitorManager } from '../runs/monitor-manager.ts'
import type { MonitorTrainingManager } from '../training/monitor-training-manager.ts'
import { createTrainingRequest, OPERATORS_ONLY } from './training-request.ts'

export interface TrainingBridgeOptions extends SenderRule {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  apiBase: string
  fetch: HttpFetch
  trainingManager: MonitorTrainingManager
  engines: EngineLogins
  monitoring: Pick<MonitorManager, 'engineBusy'>
}

const CHANGED = '登录账号已变化'
const isOperator = oneOf(['agent', 'partner'])
const changesLogin = oneOf(['login', 'confirm', 'clear'])
const isAboutCaller = oneOf(['IMPERSONATION_READ_ONLY', 'SESSION_EXPIRED', 'OPERATOR_REQUIRED'])

/** The door to guided training and to the engine logins of agents and partners. */
export function registerTrainingBridge(options: TrainingBridgeOptions): TrainingBridge {
  const bridge = new TrainingBridge(options)
  options.ipc.handle(MONITOR_TRAINING_CHANNEL, (event, value: unknown) =>
    bridgeReply(MONITOR_TRAINING_FAILURES.general, () => bridge.call(event, value)),
  )
  return bridge
}

class TrainingBridge {
  private readonly options: TrainingBridgeOptions
  private readonly scopes: LoginScopes

  constructor(options: TrainingBridgeOptions) {
    this.options = options
    this.scopes = new LoginScopes({
      changedMessage: CHANGED,
      onEnd: ({ id }) => options.trainingManager.detach(id),
    })
  }

  async call(event: IpcMainInvokeEvent, value: unknown): Promise<unknown> {
    if (!isTrustedSender(event, this.options)) throw channelError(MONITOR_TRAINING_FAILURES.sender)
    const request = parseTrainingRequest(value)
    if (request.action === 'detach') {
      this.detach(event.sender.id)
      return null
    }
    const { context, isImpersonated } = await this.identify(event.sender, request.token)
    const isRefused = changesLogin(request.action)
      ? isImpersonated || (await isDelegated(context))
      : isImpersonated && request.action === 'startRun'
    if (isRefused) {
      engineFail(
        'IMPERSONATION_READ_ONLY',
        '免密代登录会话不能执行本机引导训练，请使用本人账号登录客户端',
      )
    }
    return this.perform(context, request)
  }

  detach(windowId: number): void {
    this.scopes.end(windowId)
  }

  dispose(): void {
    this.scopes.endAll()
    this.options.ipc.removeHandler(MONITOR_TRAINING_CHANNEL)
  }

  private async identify(sender: WebContents, token: unknown) {
    const { apiBase, fetch } = this.options
    const scope = this.scopes.enter(sender.id, token)
    const assertCurrent = (): void => {
      this.scopes.assertCurrent(scope)
      if (sender.isDestroyed()) engineFail('SESSION_CHANGED', CHANGED)
    }
    const endScope = (): void => this.detach(sender.id)
    const request = createTrainingRequest({ apiBase, fetch, scope, assertCurrent, endScope })
    const user = await request('/auth/me')
    assertCurrent()
    if (!isRecord(user) || !nativeId(user.id) || !isOperator(user.role)) {
      endScope()
      engineFail('OPERATOR_REQUIRED', OPERATORS_ONLY)
    }
    if ((scope.ownerId ?? user.id) !== user.id) endScope()
    this.scopes.bindOwner(scope, user.id)
    const caller = { ownerId: user.id, scopeId: scope.id, senderId: sender.id }
    const context: CallContext = { ...caller, request, assertCurrent }
    return { context, isImpersonated: Boolean(user.impersonatedBy) }
  }

  private async perform(context: CallContext, request: TrainingAction): Promise<unknown> {
    const { trainingManager, engines, monitoring } = this.options
    if ('engine' in request) {
      if ([trainingManager, monitoring].some((one) => one.engineBusy(context, request.engine))) {
        engineFail('MONITOR_BUSY', '该引擎正在执行任务，请完成或停止后再操作')
      }
      return performLoginAction(engines, context, request)
    }
    switch (request.action) {
      case 'engines':
        return engines.list(context)
      case 'startRun':
        return trainingManager.start(context, request.taskId, request.engines, request.options)
      case 'runStatus':
        return trainingManager.status(context, request.runId)
      case 'stopRun':
        return trainingManager.stopRun(context, request.runId)
      case 'focusWindow':
        return trainingManager.focus(context)
    }
  }
}

/** A quote that can't be had keeps nobody from signing in to an engine. */
async function isDelegated(context: CallContext): Promise<boolean> {
  const quote = await context.request('/monitor-training/quote').catch((error: unknown) => {
    if (isAboutCaller(codeOf(error))) throw error
  })
  return isRecord(quote) && quote.delegated === true
}
