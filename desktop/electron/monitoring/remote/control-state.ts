import type { MonitorJob, MonitorScheduleRecord } from '#bridge/monitor-snapshots.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { EngineLogins } from '../../engines/logins/engine-login-types.ts'
import type { CallContext, MonitorContext } from '../monitor-context.ts'
import type { MonitorStore } from '../monitor-store.ts'
import type { MonitorQueue } from '../queue/monitor-queue.ts'
import type { MonitorManager } from '../runs/monitor-manager.ts'
import { queueChangedResults, type CommandEntry, type CommandRecord } from './command-record.ts'
import { ResultUpload } from './result-upload.ts'

export const CONTROL_RECORD_ID = 'remote-v1'

export interface ControlServices {
  store: MonitorStore
  manager: MonitorManager
  engines: EngineLogins
  queue: MonitorQueue
  /** There is news for the heartbeat. */
  onChanged: () => Promise<void>
  onScene: (context: CallContext, event: Record<string, unknown>) => Promise<void>
}

/** What admission and work of one command act with. */
export interface CommandCall extends ControlServices {
  state: ControlState
  /** Of the call that brought the command or continues it. It also ends with the state. */
  context: MonitorContext
}

/** One owner's remote commands within one login scope. */
export class ControlState {
  readonly record: CommandRecord
  /** Of the latest call in the scope. */
  context: CallContext
  jobs: MonitorJob[] = []
  plans: MonitorScheduleRecord[] = []
  /** The commands that are executing. */
  readonly flights = new Set<CommandEntry>()
  readonly upload: ResultUpload
  nextEvidenceAt = 0
  nextContinuationAt = 0
  private readonly services: ControlServices
  private hasEnded = false

  constructor(services: ControlServices, context: CallContext, record: CommandRecord) {
    this.services = services
    this.context = context
    this.record = record
    this.upload = new ResultUpload({
      record,
      persist: () => this.persist(),
      send: (body) =>
        this.context.request('/desktop/monitor-control/results', { method: 'POST', body }),
    })
  }

  check(): void {
    try {
      this.context.assertCurrent()
      if (!this.hasEnded) return
    } catch {
      // Told below, in this service's words.
    }
    engineFail('SESSION_CHANGED', '监控控制登录已变化')
  }

  /** Every change is on disk, and queued for the service, before anything further happens. */
  async persist(): Promise<void> {
    this.check()
    queueChangedResults(this.record)
    await this.services.store.write(this.context.ownerId, 'control', CONTROL_RECORD_ID, this.record)
    this.check()
    this.upload.arm()
    this.changed()
  }

  changed(): void {
    this.services.onChanged().catch(() => {})
  }

  end(): void {
    this.hasEnded = true
    this.upload.dispose()
  }
}
