/**
 * A checkpoint names the post that one attempt has submitted, so that it can be verified later without
 * submitting again. It is signed with the attempt's lease: in any other record it reads as nothing.
 */
import { createHmac } from 'node:crypto'
import { isPublishId } from '#bridge/identifiers.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { isInstant } from '../../core/foreign-data.ts'
import { isImagePolicy } from '../adapter-contract.ts'
import { contentHash } from '../content/content-hash.ts'
import type {
  Claim,
  PublishingJournalRecord,
  ReceiptCheckpoint,
} from '../journal/journal-record.ts'
import { readPlainRecord, type FieldRules } from './checkpoint-fields.ts'

/** What every platform's candidate tells. */
export interface CandidateFields {
  nonce: string
  url: string
  title: string
  contentHash: string
}

export type Checkpoint<Candidate> = ReceiptCheckpoint & Readonly<Candidate>

/** A record that a checkpoint can be bound to. */
export type BoundRecord = PublishingJournalRecord &
  Required<Pick<PublishingJournalRecord, 'claim' | 'credentialSavedAt' | 'imagePolicy'>>

export interface CheckpointRules<Candidate extends CandidateFields, Prepared> {
  version: number
  platformKey: PlatformKey
  /** In the message for a candidate that breaks a rule. */
  name: string
  /** In the order in which they are stored. */
  fields: FieldRules<Candidate>
  /** What must hold between fields that each follow their own rule. */
  isConsistent?: (candidate: Candidate) => boolean
  /** What else of a candidate the claim decides, besides title and content. */
  fitsClaim?: (candidate: Candidate, claim: Claim) => boolean
  /** Whether the candidate describes the content that was prepared. */
  describes: (candidate: Candidate, prepared: Prepared) => boolean
  /** What the lease signs. Stored checkpoints depend on it: never changed for a version in use. */
  signed: (record: BoundRecord, candidate: Candidate) => unknown[]
}

/** One platform's checkpoints. Only what it has made itself is genuine; no copy is. */
export class CheckpointFormat<Candidate extends CandidateFields, Prepared> {
  readonly version: number

  private readonly rules: CheckpointRules<Candidate, Prepared>
  private readonly candidates = new WeakSet<object>()
  private readonly checkpoints = new WeakSet<object>()

  constructor(rules: CheckpointRules<Candidate, Prepared>) {
    this.rules = rules
    this.version = rules.version
  }

  createCandidate(input: Candidate): Readonly<Candidate> {
    const candidate = this.candidateIn(readPlainRecord(input, Object.keys(this.rules.fields)))
    if (!candidate) throw new Error(`Invalid ${this.rules.name} receipt candidate`)
    this.candidates.add(Object.freeze(candidate))
    return candidate
  }

  isCandidate(value: unknown): value is Candidate {
    return this.candidates.has(value as object)
  }

  isCheckpoint(value: unknown): value is Checkpoint<Candidate> {
    return this.checkpoints.has(value as object)
  }

  create(
    candidate: unknown,
    record: PublishingJournalRecord,
    prepared: unknown,
  ): Checkpoint<Candidate> | null {
    if (!this.isCandidate(candidate) || record.phase !== 'executing' || !prepared) return null
    return this.rules.describes(candidate, prepared as Prepared)
      ? this.bind(candidate, record)
      : null
  }

  /** A genuine copy of a stored checkpoint, if this record would make exactly the same. */
  read(value: unknown, record: PublishingJournalRecord): Checkpoint<Candidate> | null {
    const stored = readPlainRecord(value, [...HEAD, ...Object.keys(this.rules.fields)])
    const candidate = this.candidateIn(stored)
    const checkpoint = candidate && this.bind(candidate, record)
    return checkpoint && HEAD.every((name) => stored?.[name] === Reflect.get(checkpoint, name))
      ? checkpoint
      : null
  }

  private candidateIn(source: Record<string, unknown> | null): Candidate | null {
    const rules = Object.entries<(value: unknown) => boolean>(this.rules.fields)
    if (!source || !rules.every(([name, holds]) => holds(source[name]))) return null
    const fields = rules.map(([name]) => [name, source[name]])
    const candidate = Object.fromEntries(fields) as Candidate
    return this.rules.isConsistent?.(candidate) === false ? null : candidate
  }

  private bind(candidate: Candidate, given: PublishingJournalRecord): Checkpoint<Candidate> | null {
    const { version, platformKey, signed } = this.rules
    const record = { ...given, imagePolicy: given.imagePolicy ?? 'require-images' }
    if (!isBindable(record, platformKey)) return null
    const { task, article, attempt, leaseToken } = record.claim
    // The prepared title, which the platform has, is a trimmed one.
    const title = typeof task.title === 'string' ? task.title.trim() : task.title
    if (candidate.contentHash !== article.contentHash || candidate.title !== title) return null
    if (this.rules.fitsClaim?.(candidate, record.claim) === false) return null
    const checkpoint = Object.freeze({
      version,
      platformKey,
      ownerId: record.ownerId,
      taskId: record.taskId,
      accountId: task.accountId,
      platformAccountId: task.platformAccountId,
      deviceId: record.deviceId,
      attempt,
      credentialSavedAt: record.credentialSavedAt,
      leaseBinding: createHmac('sha256', leaseToken)
        .update(JSON.stringify(signed(record, candidate)))
        .digest('hex'),
      ...candidate,
    })
    this.checkpoints.add(checkpoint)
    return checkpoint
  }
}

/** The attempt as every platform's signature names it. */
export function signedAttempt(record: BoundRecord): unknown[] {
  const { ownerId, taskId, deviceId, requestId, credentialSavedAt, claim } = record
  const { accountId, platformAccountId } = claim.task
  const ids = [ownerId, taskId, deviceId, requestId, claim.attempt, accountId, platformAccountId]
  return [...ids, credentialSavedAt, claim.article.contentHash]
}

const HEAD = [
  'version',
  'platformKey',
  'ownerId',
  'taskId',
  'accountId',
  'platformAccountId',
  'deviceId',
  'attempt',
  'credentialSavedAt',
  'leaseBinding',
]

/** The record may come straight from the disk, so none of its members is taken on trust. */
function isBindable(
  record: PublishingJournalRecord,
  platformKey: PlatformKey,
): record is BoundRecord {
  const { task, article, attempt, leaseToken }: Partial<Claim> = record.claim ?? {}
  if (task?.platformKey !== platformKey || task.id !== record.taskId || !article) return false
  const { ownerId, taskId, deviceId, requestId, credentialSavedAt } = record
  return (
    [
      ownerId,
      taskId,
      deviceId,
      requestId,
      task.accountId,
      task.platformAccountId,
      leaseToken,
    ].every(isPublishId) &&
    isWhole(attempt, 1) &&
    typeof task.declareAI === 'boolean' &&
    isWellFormedText(article.title, 1000) &&
    isWellFormedText(article.content, 6_000_000) &&
    article.contentHash === contentHash(article.title, article.content) &&
    isImagePolicy(record.imagePolicy) &&
    isWellFormedText(credentialSavedAt, 64) &&
    isInstant(credentialSavedAt)
  )
}
