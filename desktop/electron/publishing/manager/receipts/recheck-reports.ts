import { isUuid } from '#bridge/identifiers.ts'
import { isFailureCode } from '../../../diagnostics/events/failure-code.ts'
import type { PublishingJournalRecord, SavedResultCheck } from '../../journal/journal-record.ts'
import { marksOf, type FailureDetails } from '../../publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing-platforms.ts'
import { failureCodeOf, scriptDetails, taskFacts } from '../failure-diagnostics.ts'
import type { RecheckCommand } from '../manager-contract.ts'
import type { ManagerCore } from '../manager-core.ts'

export interface RecheckSubject {
  taskId: string
  command: RecheckCommand
  /** Nothing until it has been read. */
  record: () => PublishingJournalRecord | undefined
}

/** Tells the diagnostics how a recheck goes, and the service too when it has ordered it. */
export class RecheckReports {
  /** The scripts that the read uses, once they are known. */
  scripts: Pick<SavedResultCheck, 'pageScripts' | 'pageScriptBinding'> = {}
  private readonly core: ManagerCore
  private readonly subject: RecheckSubject
  private revision = 0

  constructor(core: ManagerCore, subject: RecheckSubject) {
    this.core = core
    this.subject = subject
  }

  get trigger(): 'automatic' | 'websocket' {
    return this.subject.command.automatic ? 'automatic' : 'websocket'
  }

  refused(error: unknown): void {
    this.diagnose(failureCodeOf(error) || this.code('REJECTED'))
  }

  started(): void {
    this.diagnose(this.code('STARTED'))
    this.post('running')
  }

  reached(state: string, details?: FailureDetails): void {
    this.diagnose(this.code(state.toUpperCase().replaceAll('-', '_')), details)
  }

  observed(waitingReason: string): void {
    this.post('running', { waitingReason })
  }

  deferred(state: string, waitingReason: string): void {
    this.diagnose(this.code('DEFERRED'), { reason: state })
    this.post('completed', { verdict: 'pending', waitingReason, code: 'RESULT_RECHECK_PENDING' })
  }

  verified(publishedUrl: string): void {
    this.diagnose(this.code('VERIFIED'))
    this.post('completed', { verdict: 'verified', publishedUrl })
  }

  failed(error: unknown): void {
    const code = failureCodeOf(error)
    const verdict = code.endsWith('_RECHECK_REJECTED') ? 'rejected' : 'unconfirmed'
    this.diagnose(code || this.code('FAILED'), marksOf(error).diagnostic)
    this.post('failed', { verdict, ...(isFailureCode(code) && { code }) })
  }

  private code(suffix: string): string {
    const platformKey = this.subject.record()?.claim?.task.platformKey
    const prefix = platformKey ? PUBLISHING_PLATFORMS[platformKey].errorPrefix : 'PUBLISH'
    return `${prefix}_RECHECK_${suffix}`
  }

  private diagnose(code: string, details?: FailureDetails): void {
    const record = this.subject.record()
    this.core.tell({
      code,
      stage: 'execution',
      ...(record && { ...taskFacts(record), platformStage: 'verifying' }),
      details: {
        ...details,
        observation: true,
        commandId: this.subject.command.commandId,
        resultCheckTrigger: this.trigger,
        ...scriptDetails(this.scripts),
      },
    })
  }

  /** Nobody waits for it; the revision keeps a late one from covering a newer one. */
  private post(status: string, facts: Record<string, unknown> = {}): void {
    const { taskId, command, record } = this.subject
    const { commandId, automatic, reportControlResult } = command
    if (automatic || !isUuid(commandId) || !isUuid(taskId)) return
    this.revision += 1
    reportControlResult?.({
      id: commandId,
      kind: 'recheck-publishing-result',
      status,
      updatedAt: this.core.timestamp(),
      revision: this.revision,
      taskId,
      platformKey: record()?.claim?.task.platformKey,
      ...facts,
    }).catch(() => {})
  }
}
