import { isWhole } from '#bridge/shapes.ts'
import { ownValue } from './plain-data.ts'

/** What is told of one page command or click: fixed words, flags and counts, never what the page holds. */
export interface StepRow {
  readonly command: string
  readonly ready?: boolean
  readonly reason?: string
  readonly [flagOrCount: string]: unknown
}

export interface RowVocabulary {
  /** Any other reason is told as "unclassified". */
  reasons: ReadonlySet<string>
  flags: readonly string[]
  counts: readonly string[]
  maxCount: number
}

export function stepRow(command: string, reply: unknown, vocabulary: RowVocabulary): StepRow {
  const reason = ownValue(reply, 'reason')
  return {
    command,
    ready: ownValue(reply, 'ready') === true,
    ...(reason !== undefined && { reason: knownReason(reason, vocabulary.reasons) }),
    ...flagsAndCounts(reply, vocabulary),
  }
}

export function knownReason(reason: unknown, known: ReadonlySet<string>): string {
  return typeof reason === 'string' && known.has(reason) ? reason : 'unclassified'
}

export function flagsAndCounts(
  reply: unknown,
  { flags, counts, maxCount }: Omit<RowVocabulary, 'reasons'>,
): Record<string, boolean | number> {
  const kept: Record<string, boolean | number> = {}
  for (const name of flags) {
    const value = ownValue(reply, name)
    if (typeof value === 'boolean') kept[name] = value
  }
  for (const name of counts) {
    const value = ownValue(reply, name)
    if (isWhole(value, 0, maxCount)) kept[name] = value
  }
  return kept
}

/** The words of a list that is written as one text. */
export function words(list: string): string[] {
  return list.trim().split(/\s+/u)
}
