import type { PublishingJournal } from '../journal/publishing-journal.ts'
import type { TaskRow } from './task-row.ts'

/** Changes with every change of a task at the service. */
export function rowStamp({ status, attempt, updatedAt }: TaskRow): string {
  return `${status}/${attempt}/${updatedAt}`
}

/**
 * The tasks that were found to need nothing. Until their row or their record changes, another look
 * would find the same, and an owner's whole history isn't decrypted every few seconds.
 */
export class QuietRecords {
  private readonly journal: Pick<PublishingJournal, 'revision'>
  private readonly known = new Map<string, { row: TaskRow; revision: number }>()

  constructor(journal: Pick<PublishingJournal, 'revision'>) {
    this.journal = journal
  }

  has(row: TaskRow): boolean {
    const known = this.known.get(row.id)
    if (known?.revision !== this.journal.revision(row.userId, row.id)) return false
    return known.row === row || rowStamp(known.row) === rowStamp(row)
  }

  /** To be called before the record is read. Answers the function that notes it as quiet. */
  examine(row: TaskRow): () => void {
    const revision = this.journal.revision(row.userId, row.id)
    return () => void this.known.set(row.id, { row, revision })
  }
}
