import type { EngineLoginRequest } from '#bridge/engine-login-calls.ts'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineLogins } from '../engines/logins/engine-login-types.ts'
import type { MonitorPackStore } from '../engines/scripts/monitor-pack-store.ts'
import type {
  CreateEngineWindow,
  MonitorEngineWindow,
} from '../engines/window/engine-window-types.ts'
import type { DiagnosticSink } from './failures.ts'
import type { CallContext } from './monitor-context.ts'

/** All that runs and training need to put a question to an engine. */
export interface EngineAccess {
  engines: EngineLogins
  createWindow: CreateEngineWindow
  packStore: Pick<MonitorPackStore, 'resolveForTask' | 'restore'>
  onDiagnostic: DiagnosticSink
}

/** Work that has at most one engine window open. */
export interface WindowHolder {
  window?: MonitorEngineWindow | undefined
}

export async function closeWindow(holder: WindowHolder): Promise<void> {
  const { window } = holder
  holder.window = undefined
  await window?.dispose().catch(() => {})
}

export function performLoginAction(
  engines: EngineLogins,
  context: CallContext,
  { action, engine }: EngineLoginRequest,
): Promise<EngineLoginSnapshot> {
  return action === 'confirm' || action === 'clear'
    ? engines[action](context, engine)
    : engines.start(context, engine, { check: action === 'check' })
}
