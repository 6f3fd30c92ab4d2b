import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { after } from '../../core/timers.ts'
import type { CommandRecord } from './command-record.ts'

const BATCH_SIZE = 32
const SOON_MS = 200
const RETRY_MS = 15_000

type Results = CommandRecord['pendingResults']

export interface ResultUploadOptions {
  record: CommandRecord
  persist: () => Promise<void>
  send: (body: { results: Results }) => Promise<unknown>
}

/** Brings the commands' results to the service until it has answered each. None gets too old. */
export class ResultUpload {
  status: 'pending' | 'ok' | 'rejected' | 'retrying' = 'pending'
  lastSyncedAt: string | undefined
  private readonly options: ResultUploadOptions
  /** Set from the arming of an upload until it has ended. */
  private stopTimer: (() => void) | undefined
  private isDisposed = false

  constructor(options: ResultUploadOptions) {
    this.options = options
  }

  arm(delayMs = SOON_MS): void {
    if (this.isDisposed || this.stopTimer || this.options.record.pendingResults.length === 0) return
    this.stopTimer = after(delayMs, () => void this.turn())
  }

  dispose(): void {
    this.isDisposed = true
    this.stopTimer?.()
  }

  private async turn(): Promise<void> {
    await this.flush().catch(() => (this.status = 'retrying'))
    this.stopTimer = undefined
    this.arm(this.status === 'ok' ? SOON_MS : RETRY_MS)
  }

  private async flush(): Promise<void> {
    const { record, persist, send } = this.options
    // Nothing is sent that isn't on disk: the batch is taken in the moment of the save.
    const saved = persist()
    const results = record.pendingResults.slice(0, BATCH_SIZE)
    await saved
    if (results.length === 0) return
    const rejected = rejectedIds(await send({ results }), results)
    // A newer revision has taken the place of the one that was sent, and stays.
    record.pendingResults = record.pendingResults.filter((result) => !results.includes(result))
    for (const entry of record.commands) {
      if (rejected.has(entry.id)) entry.reportCode = 'MONITOR_RESULT_NOT_BOUND'
    }
    this.status = rejected.size > 0 ? 'rejected' : 'ok'
    this.lastSyncedAt = new Date().toISOString()
    await persist()
  }
}

/** Throws unless the reply answers every result of the batch exactly once. */
function rejectedIds(reply: unknown, batch: Results): Set<unknown> {
  const { acknowledged, rejected } = membersOf(reply)
  if (!Array.isArray(acknowledged) || !Array.isArray(rejected)) throw new Error('no answer')
  const answers: unknown[] = [...acknowledged, ...rejected]
  const isAnswered = ({ id, revision }: Results[number]) =>
    answers.some((answer) => isRecord(answer) && answer.id === id && answer.revision === revision)
  if (answers.length !== batch.length || !batch.every(isAnswered)) {
    throw new Error('the answer does not cover the results')
  }
  return new Set(rejected.filter(isRecord).map(({ id }) => id))
}
