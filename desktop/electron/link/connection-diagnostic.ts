import type { ConnectionReason } from './connection-failure.ts'

/** What the control channel and the heartbeat report of their own troubles. */
export interface ConnectionDiagnostic {
  kind: 'operation'
  channel: 'monitor'
  action: 'operation'
  code:
    | 'CONTROL_CONNECTION_FAILED'
    | 'HEARTBEAT_FAILED'
    | 'HEARTBEAT_HEALTH_READ_FAILED'
    | 'HEARTBEAT_RECOVERED'
    | 'HEARTBEAT_UNREGISTERED'
  details?: { connectionReason: ConnectionReason; closeCode?: number; httpStatus?: number }
}

/** Takes the reports of one window. */
export type ConnectionDiagnosticSink = (windowId: number, event: ConnectionDiagnostic) => unknown

/** Hands a report over. Whatever becomes of it, the connection goes on. */
export async function reportConnection(
  sink: ConnectionDiagnosticSink,
  windowId: number,
  code: ConnectionDiagnostic['code'],
  details?: ConnectionDiagnostic['details'],
): Promise<void> {
  try {
    await sink(windowId, {
      kind: 'operation',
      channel: 'monitor',
      action: 'operation',
      code,
      ...(details && { details }),
    })
  } catch {
    // The outbox has its own health, which the heartbeat carries.
  }
}
