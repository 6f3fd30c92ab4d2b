import { isRecord, oneOf } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import { codeOf } from '../failures.ts'
import type { MonitorContext } from '../monitor-context.ts'
import type { MonitorStore } from '../monitor-store.ts'
import { RecoveryIndex } from './recovery-index.ts'
import { isOpen, parseRunRecord, type RunRecord } from './run-record.ts'

/** The second is for a stored selection that no longer makes sense. */
const isDamage = oneOf(['MONITOR_STORE_UNREADABLE', 'MONITOR_SELECTION_INVALID'])

/** One current record for each job and source, and those it replaced. None is ever deleted. */
export class RunRecords {
  readonly index: RecoveryIndex
  private readonly store: MonitorStore
  private readonly onSaveFailed: () => void

  constructor(store: MonitorStore, onSaveFailed: () => void) {
    this.store = store
    this.onSaveFailed = onSaveFailed
    this.index = new RecoveryIndex(store)
  }

  async read(context: MonitorContext, jobId: string): Promise<RunRecord | null> {
    const stored = await this.store.read(context.ownerId, 'run', recordId(context, jobId))
    context.assertCurrent()
    return stored === null ? null : parseRunRecord(stored, jobId, context.keyHash)
  }

  /** Null unless the archive holds exactly that run of this job and source. */
  async readArchived(
    context: MonitorContext,
    jobId: string,
    runId: string,
  ): Promise<RunRecord | null> {
    const stored = await this.store.read(context.ownerId, 'run', archiveId(context, jobId, runId))
    context.assertCurrent()
    if (!isRecord(stored) || stored.jobId !== jobId || stored.keyHash !== context.keyHash) {
      return null
    }
    const record = parseRunRecord(stored, jobId, context.keyHash)
    return record.run?.id === runId ? record : null
  }

  /** Whatever fails in between, a record that may need recovery is never missing from the index. */
  async persist(context: MonitorContext, record: RunRecord): Promise<void> {
    record.updatedAt = new Date().toISOString()
    const needsIndex = isOpen(record)
    try {
      if (needsIndex) await this.index.update(context, record)
      await this.store.write(context.ownerId, 'run', recordId(context, record.jobId), record)
      if (!needsIndex) await this.index.update(context, record)
    } catch (error) {
      this.onSaveFailed()
      throw error
    }
  }

  async archive(context: MonitorContext, record: RunRecord): Promise<void> {
    const id = archiveId(context, record.jobId, record.run?.id ?? record.requestId)
    await this.store.write(context.ownerId, 'run', id, record)
    context.assertCurrent()
  }
}

/**
 * What reading a record answers, or the other value where it is damaged: one such job must not hold up the
 * others. Nothing is asked for it, since nobody knows what was sent.
 */
export async function unlessDamaged<Found, Other>(
  reading: Promise<Found>,
  other: Other,
): Promise<Found | Other> {
  try {
    return await reading
  } catch (error) {
    if (!isDamage(codeOf(error))) throw error
    return other
  }
}

export function recordId({ keyHash }: Pick<MonitorContext, 'keyHash'>, jobId: string): string {
  if (!nativeId(jobId) || !keyHash) engineFail('MONITOR_INVALID', '监控任务标识无效')
  return sha256(`${keyHash}:${jobId}`)
}

function archiveId(context: MonitorContext, jobId: string, runId: string): string {
  return sha256(`${recordId(context, jobId)}:${runId}`)
}
