import { join } from 'node:path'
import { safeStorage } from 'electron'
import type { SenderRule } from '../../core/bridge-sender.ts'
import type { HttpFetch } from '../../core/http.ts'
import type { DiagnosticsBridge } from '../../diagnostics/diagnostics-bridge.ts'
import type { AutomaticDiagnostics } from '../../diagnostics/outbox/automatic-diagnostics.ts'
import { createMonitorEngineWindow } from '../../engines/engine-window.ts'
import { MonitorEngines } from '../../engines/logins/monitor-engines.ts'
import { MonitorPackStore } from '../../engines/scripts/monitor-pack-store.ts'
import { MonitorStore } from '../../monitoring/monitor-store.ts'
import { openMonitoringArea } from '../../monitoring/monitoring-area.ts'
import type { PackDownloadSessions } from '../../packs/pack-download-sessions.ts'
import { resolveSender } from '../console/console-windows.ts'
import type { ChannelRegistrar } from './update-guard.ts'
import type { MonitoringWork } from './work-services.ts'

export interface MonitoringServicesOptions extends SenderRule {
  ipc: ChannelRegistrar
  userData: string
  apiBase: string
  diagnostics: Pick<DiagnosticsBridge, 'executionFailure' | 'observedFetch'>
  outbox: Pick<AutomaticDiagnostics, 'record'>
  packSessions: Pick<PackDownloadSessions, 'current'>
  /** Adds the request evidence, and belongs to no operation: for the downloads of packs. */
  fetch: HttpFetch
  /** False while an update that the service ordered waits: nothing may begin by itself then. */
  startAllowed: () => boolean
  refreshHeartbeats: () => Promise<void>
}

/** Builds the road of a question, from both channels down to the engines' windows. */
export function buildMonitoringServices(options: MonitoringServicesOptions): MonitoringWork {
  const { ipc, userData, apiBase, allowedSenders, devUrl, diagnostics } = options
  const store = new MonitorStore({ root: join(userData, 'monitoring'), encryption: safeStorage })
  const packStore = new MonitorPackStore({
    root: join(userData, 'monitor-packs'),
    apiBase,
    getSession: () => options.packSessions.current(),
    fetch: options.fetch,
  })
  packStore.start()
  const windows = {
    packStore,
    createWindow: createMonitorEngineWindow,
    onDiagnostic: diagnostics.executionFailure,
  }
  const area = openMonitoringArea({
    store,
    access: { ...windows, engines: new MonitorEngines({ ...windows, store }) },
    channels: {
      ipc,
      allowedSenders,
      devUrl,
      apiBase,
      fetch: diagnostics.observedFetch,
      resolveSender,
    },
    startAllowed: options.startAllowed,
    onChanged: options.refreshHeartbeats,
    onScene: ({ senderId }, event) => options.outbox.record(senderId, event),
  })
  return {
    ...area,
    scriptsHealth: () => packStore.reportedHealth(),
    refreshScripts: () => packStore.refresh(),
    packSessionChanged: () => void packStore.sessionChanged(),
    disposePacks: () => packStore.dispose(),
  }
}
