import type { PublishingJournal } from '../journal/publishing-journal.ts'
import type { TaskRow } from '../manager/task-row.ts'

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
  private readonly versions = new Map<string, string>()

  constructor(journal: Pick<PublishingJournal, 'revision'>) {
    this.journal = journal
  }

  has(row: TaskRow): boolean {
    return this.versions.get(row.id) === this.version(row)
  }

  /** To be called before the record is read. Answers the function that notes it as quiet. */
  examine(row: TaskRow): () => void {
    const version = this.version(row)
    return () => void this.versions.set(row.id, version)
  }

  private version(row: TaskRow): string {
    return `${rowStamp(row)}/${this.journal.revision(row.userId, row.id)}`
  }
}
