import type { EngineKey } from '#bridge/platforms.ts'
import type { EngineContext } from '../engines/logins/engine-login-types.ts'
import { registerMonitorBridge, type MonitorBridgeOptions } from './channel/monitor-bridge.ts'
import type { MonitorServices } from './channel/monitor-scopes.ts'
import { registerTrainingBridge } from './channel/monitor-training-bridge.ts'
import type { EngineAccess } from './engine-access.ts'
import type { MonitorStore } from './monitor-store.ts'
import { MonitorQueue } from './queue/monitor-queue.ts'
import { MonitorScheduler } from './queue/monitor-scheduler.ts'
import { MonitorRecovery } from './recovery/monitor-recovery.ts'
import type { ControlServices } from './remote/control-state.ts'
import { MonitorControl } from './remote/monitor-control.ts'
import { MonitorManager } from './runs/monitor-manager.ts'
import { MonitorTrainingManager } from './training/monitor-training-manager.ts'

export interface MonitoringAreaOptions extends Pick<ControlServices, 'onChanged' | 'onScene'> {
  store: MonitorStore
  access: EngineAccess
  channels: Omit<MonitorBridgeOptions, keyof MonitorServices>
  /** False while an update that the service ordered waits. */
  startAllowed: () => boolean
  timing?: { heartbeatMs?: number; retryMs?: number; intervalMs?: number; turnPauseMs?: number }
}

/** Joins runs, batch, scheduler, remote commands and training, and opens both channels to them. */
export function openMonitoringArea(options: MonitoringAreaOptions) {
  const { store, access, channels, startAllowed, onChanged, onScene } = options
  const { heartbeatMs, retryMs, intervalMs, turnPauseMs } = options.timing ?? {}
  const { engines, onDiagnostic } = access
  const manager = new MonitorManager({ ...access, store, heartbeatMs, retryMs })
  const training = new MonitorTrainingManager({ ...access, turnPauseMs })
  const queue = new MonitorQueue({ manager, engines, store })
  const runs = { store, manager, engines, queue }
  const control = new MonitorControl({ ...runs, onChanged, onScene })
  const recovery = new MonitorRecovery({
    manager,
    onDiagnostic,
    onRecovered: (context, run) => control.recovered(context, run),
  })
  const scheduler = new MonitorScheduler({ ...runs, recovery, startAllowed, intervalMs })
  engines.autoCheckAllowed = (context: EngineContext, engine: EngineKey) =>
    [manager, training].every((user) => !user.updateBlocked && !user.engineBusy(context, engine))

  const channel = registerMonitorBridge({ ...channels, ...runs, scheduler, control })
  const trainingChannel = registerTrainingBridge({
    ...channels,
    engines,
    trainingManager: training,
    monitoring: manager,
  })
  return {
    monitoring: manager,
    training,
    busy: () =>
      manager.busy() || training.hasActive() || engines.autoCheck.busy() || control.busy(),
    controlHealth: (_windowId: number, ownerId: string) => control.health(ownerId),
    refreshStatus: channel.refreshStatus.bind(channel),
    control: channel.control.bind(channel),
    releaseUpdate(): void {
      manager.updateBlocked = false
      training.updateBlocked = false
    },
    detach(windowId: number): void {
      channel.detach(windowId)
      trainingChannel.detach(windowId)
    },
    dispose(): void {
      channel.dispose()
      trainingChannel.dispose()
    },
  }
}
