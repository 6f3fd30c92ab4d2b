import { channelError } from '#bridge/channel.ts'
import {
  DIAGNOSTICS_CHANNEL,
  DIAGNOSTICS_FAILURES,
  parseDiagnosticsRequest,
  type DiagnosticsAction,
} from '#bridge/diagnostics-channel.ts'
import type { UserFacingError } from '#bridge/user-facing-error.ts'
import { bridgeReply } from '../core/bridge-reply.ts'
import { isTrustedSender, type SenderRule } from '../core/bridge-sender.ts'
import type { HttpFetch } from '../core/http.ts'
import type { ClientInfo, ConnectionHealth, LinkedLogin } from '../link/connection-info.ts'
import type { AutomaticDiagnostics } from './outbox/automatic-diagnostics.ts'
import { diagnosticEvent } from './events/diagnostic-event.ts'
import { DiagnosticsSessions, type VerifiedLogin } from './diagnostics-sessions.ts'
import { FailureLog } from './failure-log.ts'
import { createObservedFetch } from './hooks/observed-fetch.ts'
import { createObservedIpc, type ChannelRegistrar } from './hooks/observed-ipc.ts'
import { OperationHooks } from './hooks/operation-hooks.ts'
import { OperationReporter } from './hooks/operation-reporter.ts'
import { RemoteWork } from './remote-work.ts'

/** What works for each signed-in window, from its attachment to the end of its login. */
interface WindowService {
  bind: (windowId: number, login: LinkedLogin) => void
  detach: (windowId: number) => void
}
interface DisposableWindowService extends WindowService {
  dispose: () => void
}

type Actions = Record<
  Exclude<DiagnosticsAction, 'detach'>,
  (login: VerifiedLogin, request: Record<string, unknown>) => unknown
>

export interface DiagnosticsBridgeOptions extends SenderRule {
  ipc: ChannelRegistrar
  apiBase: string
  clientInfo: ClientInfo
  automaticReporter: DisposableWindowService & Pick<AutomaticDiagnostics, 'record'>
  presence: DisposableWindowService
  control: DisposableWindowService
  packSessions: WindowService & { clear: () => void }
  connection: (windowId: number, token: string) => ConnectionHealth | undefined
  fetch: HttpFetch
}

/**
 * Binds signed-in consoles to everything that the host does on their behalf, and gives the host's
 * services the hooks through which their failures reach the log and the outbox of the right window.
 */
export function registerDiagnosticsBridge(options: DiagnosticsBridgeOptions) {
  const { ipc, allowedSenders, packSessions, control, automaticReporter, presence } = options
  const log = new FailureLog()
  const sessions = new DiagnosticsSessions({
    ...options,
    onEnd(windowId) {
      log.clear(windowId)
      for (const service of [packSessions, control, automaticReporter, presence]) {
        service.detach(windowId)
      }
    },
  })
  const reporter = new OperationReporter({ sessions, log, outbox: automaticReporter })
  const hooks = new OperationHooks({
    reporter,
    findOnlyWindow(ownerId) {
      const logins = [...allowedSenders]
        .flatMap((windowId) => sessions.find({ windowId }) ?? [])
        .filter((login) => ownerId === undefined || login.ownerId === ownerId)
      return logins.length === 1 ? logins[0] : undefined
    },
  })
  const work = new RemoteWork({ allowedSenders, sessions, outbox: automaticReporter })
  const actions: Actions = {
    attach({ windowId, ownerId, token }) {
      for (const service of [packSessions, automaticReporter, presence, control]) {
        service.bind(windowId, { ownerId, token })
      }
      return null
    },
    report({ windowId }, { event }) {
      const known = diagnosticEvent(event)
      if (known?.kind !== 'renderer') throw requestError('页面诊断无效')
      reporter.report({ windowId }, known)
      return null
    },
    collect: ({ windowId }) => ({ ...log.collect(windowId), clientInfo: options.clientInfo }),
    acknowledge({ windowId }, { checkpoint }) {
      if (!log.acknowledge(windowId, checkpoint)) throw requestError('日志确认标识无效')
      return null
    },
  }

  ipc.handle(DIAGNOSTICS_CHANNEL, (event, value: unknown) =>
    bridgeReply(DIAGNOSTICS_FAILURES.general, async () => {
      if (!isTrustedSender(event, options)) throw channelError(DIAGNOSTICS_FAILURES.sender)
      const { action, request } = parseDiagnosticsRequest(value)
      if (action !== 'detach') {
        return actions[action](await sessions.identify(event.sender, request.token), request)
      }
      sessions.end(event.sender.id)
      return null
    }),
  )

  return {
    executionFailure: hooks.executionFailure,
    capturePlatformPageFailure: hooks.capturePlatformPageFailure,
    lifecycle: hooks.lifecycle,
    observedFetch: createObservedFetch({ fetch: options.fetch, reporter }),
    observedIpc: createObservedIpc({ ipc, sessions, reporter, hooks }),
    collectScenes: work.collectScenes,
    runPublishingControl: work.runPublishingControl,
    runMonitoringControl: work.runMonitoringControl,
    detach: (windowId: number): void => sessions.end(windowId),
    dispose(): void {
      packSessions.clear()
      for (const service of [control, automaticReporter, presence]) service.dispose()
      sessions.endAll()
      ipc.removeHandler(DIAGNOSTICS_CHANNEL)
    },
  }
}

export type DiagnosticsBridge = ReturnType<typeof registerDiagnosticsBridge>

function requestError(message: string): UserFacingError {
  return channelError({ code: DIAGNOSTICS_FAILURES.request.code, message })
}
