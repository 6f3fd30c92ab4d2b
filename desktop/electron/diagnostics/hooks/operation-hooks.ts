/*
 * Turns failures told by services, platform windows and main windows into a log line and a
 * structured event for the reporter. A service's event is attributed to the operation under way;
 * an assist report without one falls back to the only window that fits. Except for assist reports
 * and window lifecycle, diagnosticFailureCode decides what reaches the log. A publishing failure
 * with a task also marks its operation, and hasReportedPublishing later answers from that mark.
 */
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { currentOperation, type OperationContext } from '../../core/operation-context.ts'
import { safeBlockedOrigin } from '../events/blocked-origin.ts'
import { isAssistReport } from '../events/diagnostic-details.ts'
import type { WorkOrigin } from '../diagnostics-sessions.ts'
import { diagnosticFailureCode, isFailureCode } from '../events/failure-code.ts'
import type { OperationReporter } from './operation-reporter.ts'
import { pageScriptMetadata } from '../events/page-details.ts'
import { form } from '../events/value-readers.ts'

export interface OperationHooksOptions {
  reporter: Pick<OperationReporter, 'log' | 'report'>
  /** The only signed-in window, or the owner's only one, if there is exactly one. */
  findOnlyWindow: (ownerId: string | undefined) => WorkOrigin | undefined
}

const isAssistedChannel = oneOf(['publishing', 'monitor', 'probe'])
const stageWord = form(/^[a-z-]{1,40}$/u)
const assistStage = form(/^[a-z-]{3,40}$/u)
const platformWord = form(/^[a-z_]{2,20}$/u)

const LIFECYCLE_CODES: Readonly<Record<string, string>> = {
  'renderer-process-gone': 'RENDERER_PROCESS_GONE',
  'preload-error': 'PRELOAD_ERROR',
  unresponsive: 'UNRESPONSIVE',
}
const isExitReason = oneOf([
  'clean-exit',
  'abnormal-exit',
  'killed',
  'crashed',
  'oom',
  'launch-failed',
  'integrity-failure',
  'memory-eviction',
])

/**
 * Where the host's services and windows tell what went wrong. Each failure is attributed to the call or
 * command that began the work. Nothing here ever fails whoever tells it.
 */
export class OperationHooks {
  private readonly options: OperationHooksOptions
  /**
   * Holds operations by identity, without keeping them alive after their call.
   */
  private readonly publishingReported = new WeakSet<OperationContext>()

  constructor(options: OperationHooksOptions) {
    this.options = options
  }

  /** The failure sink of every service. */
  readonly executionFailure = (event: unknown): void => {
    if (!isRecord(event)) return
    const operation = currentOperation()
    // An assist report from another channel goes on to the second branch like any failure; that
    // branch drops events outside an operation.
    if (isAssistReport(event) && isAssistedChannel(event.channel)) {
      this.assistance(event, operation)
    } else if (operation) {
      this.failure(event, operation)
    }
  }

  /** Keeps the present call for a window that it opens: the page may fail long after the call. */
  readonly capturePlatformPageFailure = (): ((code: unknown, action: unknown) => void) => {
    const operation = currentOperation()
    return (code, action) => {
      // A missing code comes out as UNEXPECTED_ERROR and is told; a code that is no incident gives
      // null and is not.
      const incident = diagnosticFailureCode({ code })
      if (operation?.role !== 'platform-auth' || incident === null) return
      if (action !== 'openQualification' && action !== 'openPublisher') return
      const { reporter } = this.options
      const event = { kind: 'operation', channel: 'platform-auth', action, code: incident }
      reporter.log(operation, `platform-auth.${action}: ${incident}`)
      reporter.report(operation, event)
    }
  }

  /** What happened to the page process of a main window. */
  readonly lifecycle = (
    windowId: number,
    kind: string,
    given?: string,
    exitCode?: number,
  ): void => {
    // hasOwn keeps inherited names such as 'constructor' from counting as a kind.
    const code = Object.hasOwn(LIFECYCLE_CODES, kind) ? LIFECYCLE_CODES[kind] : undefined
    const reason = isExitReason(given) ? given : 'unexpected'
    const wanted = reason === 'clean-exit' || reason === 'killed'
    // A clean exit or a kill is left out only for a process that is gone. For the other kinds the
    // reason doesn't matter: unresponsive without one is told as 'unresponsive: unexpected'.
    if (!code || (kind === 'renderer-process-gone' && wanted)) return
    const { reporter } = this.options
    const exit = Number.isInteger(exitCode) ? ` (${exitCode})` : ''
    reporter.log({ windowId }, `${kind}: ${reason}${exit}`)
    reporter.report({ windowId }, { kind: 'lifecycle', code, reason, exitCode })
  }

  /** Whether the call has told of its failure already, more precisely than its reply does. */
  hasReportedPublishing(operation: OperationContext): boolean {
    return this.publishingReported.has(operation)
  }

  private assistance(
    event: Record<string, unknown>,
    operation: OperationContext | undefined,
  ): void {
    const { reporter, findOnlyWindow } = this.options
    const { channel, action, code, ownerId } = event
    const owner = typeof ownerId === 'string' && ownerId ? ownerId : undefined
    // Outside an operation there may be several windows; without exactly one that fits, the report
    // is dropped rather than given to the wrong user.
    const origin = operation ?? findOnlyWindow(owner)
    if (!origin) return
    const details = detailsOf(event, operation)
    const stage = assistStage(details?.aiStage)
    const line = `${channel as string}.aiAssist: ${code as string}`
    reporter.log(origin, stage === undefined ? line : `${line} (${stage as string})`)
    reporter.report(origin, { kind: 'operation', channel, action, code, details })
  }

  private failure(event: Record<string, unknown>, operation: OperationContext): void {
    const { reporter } = this.options
    const { role, action } = operation
    const { code, stage, taskId, platformKey, attempt, platformStage, phase } = event
    // Code and stage go into the log line as they are, so an event without a proper form of both
    // is dropped whole.
    if (!isFailureCode(code) || !stageWord(stage)) return
    const details = detailsOf(event, operation)
    // The whole event is passed, so a status from 400 to 499 or the name AbortError makes it no
    // incident, whatever its code.
    const incident = diagnosticFailureCode(event) !== null
    if (incident) {
      const place = role === 'platform-auth' ? platformNote(code, details) : ''
      const scripts = pageScriptMetadata(details?.pageScripts)
      const note = scripts ? ` pageScripts=${JSON.stringify(scripts)}` : ''
      reporter.log(operation, `${role}.${stage as string}: ${code}${place}${note}`)
    }
    // With a task, a publishing failure is reported even if it is no incident and was not logged.
    // The mark keeps the IPC layer from reporting the failed reply of the same call a second time.
    if (role === 'publishing' && taskId) {
      this.publishingReported.add(operation)
      const task = { taskId, platformKey, attempt, stage, platformStage, phase }
      reporter.report(operation, { kind: 'publishing', code, ...task, details })
    } else if (incident || details?.observation === true) {
      reporter.report(operation, { kind: 'operation', channel: role, action, code, details })
    }
  }
}

/** The event's details, with the command that the service gave for the work. */
function detailsOf(
  { details }: Record<string, unknown>,
  operation: OperationContext | undefined,
): Record<string, unknown> | undefined {
  const given = isRecord(details) ? details : undefined
  const commandId = operation?.commandId
  // The operation's command comes last and so replaces a commandId that the event brought.
  return commandId ? { ...given, commandId } : given
}

function platformNote(code: string, details: Record<string, unknown> | undefined): string {
  const platform = platformWord(details?.platformKey)
  if (platform === undefined) return ''
  // The origin is named only for a blocked navigation, and only if safeBlockedOrigin gives one.
  const blocked = code === 'AUTH_NAVIGATION_BLOCKED' && safeBlockedOrigin(details?.blockedOrigin)
  return blocked ? ` (${platform as string} / ${blocked})` : ` (${platform as string})`
}
