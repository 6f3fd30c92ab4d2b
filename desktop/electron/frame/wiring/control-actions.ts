import type { PlatformLoginCheck } from '../../accounts/checks/platform-login-check.ts'
import type { DiagnosticsBridge } from '../../diagnostics/diagnostics-bridge.ts'
import type { ControlAction, ControlCommandContext } from '../../link/control-command.ts'
import { MONITOR_CONTROL_KINDS } from '../../monitoring/monitor-commands.ts'
import type { RemoteUpdateMode } from '../../update/remote/remote-update-history.ts'
import type { NativeWork } from './native-work.ts'
import type { MonitoringWork, PublishingWork } from './work-services.ts'

type Answer = boolean | undefined

/** Runs ordered work in the name of the window that the order came for; false if its login has changed. */
type OrderedWork = Pick<
  DiagnosticsBridge,
  'collectScenes' | 'runPublishingControl' | 'runMonitoringControl'
>

/** Each service is asked for at the moment of use: it may not exist yet, or no longer. */
export interface ControlActionServices {
  work: NativeWork
  isInstalling: () => boolean
  /** True when the service has recorded the heartbeat. */
  refreshHeartbeat: (windowId: number) => Promise<boolean>
  flushDiagnostics: (windowId: number) => Promise<boolean>
  updateClient: (
    mode: RemoteUpdateMode,
    windowId: number,
    context: ControlCommandContext,
  ) => Promise<Answer>
  /** Whether the window is still under the service's command for the context's login. */
  isCurrent: (windowId: number, context: ControlCommandContext) => boolean
  cancelAuthOps: (ownerId: string) => void
  orderedWork: () => OrderedWork | undefined
  loginCheck: () => Pick<PlatformLoginCheck, 'accept'> | undefined
  publishing: () => PublishingWork | undefined
  monitoring: () => MonitoringWork | undefined
}

/** What each command of the service does. True means done, or recorded so that it surely will be. */
export function createControlActions(
  services: ControlActionServices,
): Record<string, ControlAction> {
  const { work, isInstalling, refreshHeartbeat, updateClient, orderedWork } = services
  const { publishing, monitoring } = services

  const refreshScripts =
    (store: () => Pick<PublishingWork, 'refreshScripts'> | undefined): ControlAction =>
    async (windowId, { signal }) => {
      const refreshed = await store()?.refreshScripts()
      if (signal.aborted) return false
      return (await refreshHeartbeat(windowId)) && refreshed === true
    }

  const controlQueue =
    (kind: string): ControlAction =>
    async (windowId, context) => {
      if (isInstalling()) return false
      return work.during(async () => {
        const done = await orderedWork()?.runPublishingControl(kind, windowId, context, async () =>
          publishing()?.control(kind, windowId, context),
        )
        if (!context.signal.aborted) await refreshHeartbeat(windowId)
        return done
      })
    }

  /** For work that goes on after the command is answered: it holds updates back until it has ended. */
  const admitJob =
    (
      admit: (
        windowId: number,
        context: ControlCommandContext,
        finished: () => void,
      ) => Promise<Answer>,
    ): ControlAction =>
    async (windowId, context) => {
      if (isInstalling()) return false
      const end = work.begin()
      const finished = (): void => {
        end()
        refreshHeartbeat(windowId).catch(() => {})
      }
      let admitted: Answer = false
      try {
        admitted = await admit(windowId, context, finished)
      } finally {
        if (admitted !== true) finished()
      }
      return admitted
    }

  const controlMonitoring =
    (kind: string): ControlAction =>
    async (windowId, context) => {
      if (isInstalling()) return false
      return orderedWork()?.runMonitoringControl(kind, windowId, context, async () =>
        monitoring()?.control(kind, windowId, context),
      )
    }

  return {
    'update-client': (windowId, context) => updateClient('idle', windowId, context),
    'force-update-client': (windowId, context) => updateClient('force', windowId, context),
    'report-status': async (windowId, context) => {
      await monitoring()
        ?.refreshStatus(windowId, context)
        .catch(() => {})
      return refreshHeartbeat(windowId)
    },
    'refresh-scripts': refreshScripts(publishing),
    'refresh-monitor-scripts': refreshScripts(monitoring),
    'flush-diagnostics': async (windowId, { signal }) => {
      const flushed = await services.flushDiagnostics(windowId)
      if (signal.aborted) return false
      await refreshHeartbeat(windowId).catch(() => {})
      return flushed
    },
    'collect-publishing-scenes': admitJob(async (windowId, context, finished) => {
      const scenes = publishing()?.publishingScenes
      return scenes && orderedWork()?.collectScenes(windowId, context, scenes, finished)
    }),
    'start-publishing': controlQueue('start-publishing'),
    'pause-publishing': controlQueue('pause-publishing'),
    'recheck-publishing-result': admitJob(async (windowId, context, finished) => {
      const kind = 'recheck-publishing-result'
      return orderedWork()?.runPublishingControl(kind, windowId, context, async () =>
        publishing()?.control(kind, windowId, { ...context, finished }),
      )
    }),
    'check-platform-logins': admitJob(async (windowId, context, finished) =>
      services.loginCheck()?.accept(context, {
        assertCurrent() {
          if (!services.isCurrent(windowId, context)) throw new Error('session-ended')
        },
        finished,
        cancelAuthOps: services.cancelAuthOps,
      }),
    ),
    ...Object.fromEntries(MONITOR_CONTROL_KINDS.map((kind) => [kind, controlMonitoring(kind)])),
  }
}
