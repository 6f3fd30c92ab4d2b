/*
 * Wraps the registration of IPC channels so that each call runs inside an operation context made
 * from its channel, window and first argument. Code that the listener calls can then find the
 * operation and attribute its own failures to it. Around the listener, a watchdog reports stalls,
 * and the reply is checked for a failure code once it is there. On the channels that tell
 * failures, the code is logged, and reported unless the hooks have already reported a publishing
 * failure for the same operation.
 */
import type { IpcMain, WebContents } from 'electron'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { ActivityWatchdog } from '../../core/activity-watchdog.ts'
import { sha256 } from '../../core/digest.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { runOperation, type OperationContext } from '../../core/operation-context.ts'
import type { DiagnosticsSessions } from '../diagnostics-sessions.ts'
import { diagnosticFailureCode } from '../events/failure-code.ts'
import type { OperationHooks } from './operation-hooks.ts'
import type { OperationReporter } from './operation-reporter.ts'

export type ChannelRegistrar = Pick<IpcMain, 'handle' | 'removeHandler'>

export interface ObservedIpcOptions {
  ipc: ChannelRegistrar
  sessions: Pick<DiagnosticsSessions, 'find'>
  reporter: Pick<OperationReporter, 'log' | 'report'>
  hooks: Pick<OperationHooks, 'hasReportedPublishing'>
}

const CHANNEL_PREFIX = 'vyr:'
/** These drive a platform's pages and may take their time. */
const isLongAction = oneOf(['approve', 'start', 'recoverReceipt'])
const tellsFailures = oneOf(['platform-auth', 'monitor', 'publishing'])

/**
 * Registers channels whose calls are known to the diagnostics: everything that a call begins reports
 * for its window, and a call that fails or stalls is reported itself. Replies pass through unchanged.
 */
export function createObservedIpc(options: ObservedIpcOptions): ChannelRegistrar {
  const { ipc } = options
  return {
    handle(channel, listener) {
      ipc.handle(channel, (event, ...args) => {
        const operation = operationOf(channel, event.sender.id, args[0])
        return runOperation(operation, () =>
          observe(options, event.sender, operation, () => listener(event, ...args) as unknown),
        )
      })
    },
    removeHandler: (channel) => ipc.removeHandler(channel),
  }
}

/**
 * Only the digest of the token is kept in the operation. An action that is not 1 to 40 letters
 * becomes 'operation', as the action is written into log lines.
 */
function operationOf(channel: string, windowId: number, request: unknown): OperationContext {
  const { action, token } = membersOf(request)
  return {
    windowId,
    role: channel.slice(CHANNEL_PREFIX.length),
    action: typeof action === 'string' && /^[A-Za-z]{1,40}$/u.test(action) ? action : 'operation',
    tokenDigest: typeof token === 'string' ? sha256(token) : undefined,
  }
}

async function observe(
  { sessions, reporter, hooks }: ObservedIpcOptions,
  sender: WebContents,
  operation: OperationContext,
  call: () => unknown,
): Promise<unknown> {
  const { role, action } = operation
  const report = (code: string, details?: Record<string, unknown>): void =>
    reporter.report(operation, { kind: 'operation', channel: role, action, code, details })
  const watchdog = new ActivityWatchdog({
    thresholdMs: isLongAction(action) ? 180_000 : 30_000,
    assertCurrent() {
      // A call without a token is never current; otherwise the login it was made under must still
      // be found.
      const current = operation.tokenDigest !== undefined && sessions.find(operation)
      if (!current || sender.isDestroyed()) throw new Error('the call concerns nobody any more')
    },
    report: (stall) => report('OPERATION_STALLED', { ...stall, observation: true }),
  })
  let reply: unknown
  try {
    reply = await call()
  } finally {
    // Stops the watchdog also when the listener throws; the error then goes to the caller and the
    // reply check below is skipped.
    watchdog.close()
  }
  const code = tellsFailures(role) ? incidentOf(reply) : null
  if (code !== null) {
    reporter.log(operation, `${role}.${action}: ${code}`)
    // The log line is written in either case; only the second, less precise report is left out.
    if (!hooks.hasReportedPublishing(operation)) report(code)
  }
  return reply
}

function incidentOf(reply: unknown): string | null {
  const failed = isRecord(reply) && reply.ok === false && typeof reply.code === 'string'
  return failed ? diagnosticFailureCode(reply) : null
}
