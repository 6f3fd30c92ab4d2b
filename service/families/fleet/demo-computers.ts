import type { DeviceCommand } from '../../control-channel.ts'
import type { Store } from '../../store.ts'

/** A computer of the demo, behind which no client runs: the stand-in reports and answers for it. */
export interface DemoComputer {
  /** What it has announced on its control connection. None while it isn't connected. */
  capabilities?: string[]
  remoteAddress: string
  /** Its last heartbeat. */
  report?: {
    queue?: { enabled: boolean }
    monitorControl?: { paused: boolean }
    diagnostics?: { pendingCount: number }
    update?: Record<string, unknown>
  } & Record<string, unknown>
}

const ANSWER_MS = 2000
/** An update spends `ANSWER_MS` in each of these. */
const UPDATE_STAGES = [
  'accepted',
  'checking',
  'downloading',
  'verifying-download',
  'installing',
  'installed',
]

/** Lets a connected demo computer do what it has been told, as far as the service's time has come. */
export function continueDemoComputer(
  store: Store,
  computer: DemoComputer,
  commands: DeviceCommand[],
): void {
  if (!computer.capabilities) return
  const now = store.now()
  for (const command of commands) {
    const turns = Math.floor((now.getTime() - Date.parse(command.createdAt)) / ANSWER_MS)
    if (command.status === 'issued' && turns > 0) {
      Object.assign(command, { status: 'completed', receivedAt: now.toISOString() })
      obey(computer, command)
    }
    const update = computer.report?.update
    if (update?.commandId === command.id && update.status !== 'installed') {
      update.status = UPDATE_STAGES[turns - 1] ?? 'installed'
      update.updatedAt = now.toISOString()
    }
  }
}

function obey({ report = {} }: DemoComputer, { id, kind }: DeviceCommand): void {
  const { queue, monitorControl, diagnostics } = report
  if (queue && kind === 'start-publishing') queue.enabled = true
  if (queue && kind === 'pause-publishing') queue.enabled = false
  if (monitorControl && kind === 'pause-monitoring') monitorControl.paused = true
  if (monitorControl && kind === 'resume-monitoring') monitorControl.paused = false
  if (diagnostics && kind === 'flush-diagnostics') diagnostics.pendingCount = 0
  if (kind.endsWith('update-client')) {
    report.update = {
      commandId: id,
      mode: kind === 'update-client' ? 'idle' : 'force',
      progress: 50,
    }
  }
}
