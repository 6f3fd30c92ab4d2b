import type { AutomaticDiagnostics } from '../outbox/automatic-diagnostics.ts'
import type { DiagnosticsSessions, WorkOrigin } from '../diagnostics-sessions.ts'
import type { FailureLog } from '../failure-log.ts'

export interface OperationReporterOptions {
  sessions: Pick<DiagnosticsSessions, 'find'>
  log: Pick<FailureLog, 'add'>
  outbox: Pick<AutomaticDiagnostics, 'record'>
}

/**
 * Takes what the host saw of its own work to the window that the work was done for. It is dropped once
 * that window's login has ended or changed, and nobody ever waits for it.
 */
export class OperationReporter {
  private readonly options: OperationReporterOptions

  constructor(options: OperationReporterOptions) {
    this.options = options
  }

  log(origin: WorkOrigin, message: string): void {
    const { sessions, log } = this.options
    if (sessions.find(origin)) log.add(origin.windowId, message)
  }

  report(origin: WorkOrigin, event: Record<string, unknown>): void {
    const { sessions, outbox } = this.options
    if (sessions.find(origin)) void outbox.record(origin.windowId, event).catch(() => {})
  }
}
