import type { PublishingJournalRecord, ReceiptCheckpoint } from '../journal/journal-record.ts'

export interface PlatformCheckpoints {
  create(
    candidate: unknown,
    record: PublishingJournalRecord,
    prepared: unknown,
  ): ReceiptCheckpoint | null
  read(value: unknown, record: PublishingJournalRecord): ReceiptCheckpoint | null
}

/** All platforms' checkpoints behind one door. Each format answers only for what is its own. */
export function receiptCheckpoints(formats: readonly PlatformCheckpoints[]): PlatformCheckpoints {
  const first = (ask: (format: PlatformCheckpoints) => ReceiptCheckpoint | null) =>
    formats.reduce<ReceiptCheckpoint | null>((found, format) => found ?? ask(format), null)
  return {
    create: (candidate, record, prepared) =>
      first((format) => format.create(candidate, record, prepared)),
    read: (value, record) => first((format) => format.read(value, record)),
  }
}
