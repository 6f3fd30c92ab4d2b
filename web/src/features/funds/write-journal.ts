import { isRecord } from '#bridge/shapes.ts'
import { errorMessage } from '../../api/replies.ts'
import { ApiError } from '../../api/request.ts'
import { isDefiniteRefusal } from '../../api/write-outcome.ts'
import { ensure } from '../../contracts/readers.ts'
import { isCurrentOwner, type Owner } from '../../session/owner.ts'

/** What became of one write. Only a pending one may still be sent. */
export type JournalRecord<Attempt, Receipt> =
  | { status: 'pending'; attempt: Attempt; uncertain: false }
  | {
      status: 'pending'
      attempt: Attempt
      uncertain: true
      error: string
      isRetryRefused?: boolean
    }
  | { status: 'succeeded'; attempt: Attempt; receipt: Receipt }
  | { status: 'rejected'; attempt: Attempt; error: string }

export interface JournalView<Attempt, Receipt> {
  phase: 'idle' | 'submitting' | 'uncertain' | 'succeeded' | 'rejected'
  record: JournalRecord<Attempt, Receipt> | null
  /** Says that the outcome shown would be lost by a reload; else empty. */
  persistenceError: string
}

/** What the user is told, in the words of the subject. */
export interface JournalTexts {
  /** The stored record can't be read, so nobody knows whether a write is still open. */
  unreadable: string
  /** A reload interrupted the write. */
  restored: string
  sessionEnded: string
  otherActor: string
  /** A new write was asked for while the last one is unsettled. */
  unsettled: string
  /** The write couldn't be stored, so it was not sent. */
  notSent: string
  nothingToRetry: string
  notSettled: string
  notCleared: string
  outcomeNotStored: string
  /** Without it the service's own words are shown. */
  serviceFailed?: string
  noAnswer: string
  failed: string
}

export interface WriteJournalOptions<Attempt, Receipt> {
  owner: Owner
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>
  storageKey: string
  texts: JournalTexts
  /** Both throw unless the value is what they read; the receipt also when it is of another write. */
  parseAttempt: (value: unknown) => Attempt
  parseReceipt: (value: unknown, attempt: Attempt) => Receipt
  /** Reads a stored receipt, where that is not in the form of the service's reply. */
  parseStoredReceipt?: (value: unknown) => Receipt
  send: (attempt: Attempt, signal: AbortSignal) => Promise<unknown>
  onChange: (view: JournalView<Attempt, Receipt>) => void
}

/**
 * The definite refusals with which the service answers such a write. Any other may come from
 * something on the way, and where money moves that is no proof.
 */
const REFUSALS = [400, 402, 403, 404, 409, 422]

/**
 * Keeps one write that must not happen twice. It is stored before it is sent, and as long as its
 * outcome is in doubt it can only be sent again, unchanged. That holds across reloads.
 */
export class WriteJournal<Attempt extends { readonly actorId: string }, Receipt> {
  private readonly options: WriteJournalOptions<Attempt, Receipt>
  private readonly disposal = new AbortController()
  private record: JournalRecord<Attempt, Receipt> | null
  private sending = false
  private persistenceError = ''

  constructor(options: WriteJournalOptions<Attempt, Receipt>) {
    this.options = options
    this.record = this.restore()
  }

  isCurrent(): boolean {
    return !this.disposal.signal.aborted && isCurrentOwner(this.options.owner)
  }

  view(): JournalView<Attempt, Receipt> {
    const { record, persistenceError } = this
    return { phase: this.phase(), record, persistenceError }
  }

  /** Settles when the outcome is recorded. */
  async start(attempt: Attempt): Promise<void> {
    const { owner, texts } = this.options
    this.ensureCurrent()
    ensure(!this.record, texts.unsettled)
    ensure(attempt.actorId === owner.userId, texts.otherActor)
    const record = { status: 'pending', attempt, uncertain: false } as const
    try {
      this.store(record)
    } catch (cause) {
      throw new Error(texts.notSent, { cause })
    }
    this.record = record
    await this.submit(record)
  }

  async retry(): Promise<void> {
    this.ensureCurrent()
    if (this.sending) return
    const { record } = this
    ensure(record?.status === 'pending', this.options.texts.nothingToRetry)
    await this.submit(record)
  }

  /** Makes room for the next write, after the user has seen the outcome. */
  clearCompleted(): void {
    this.ensureCurrent()
    ensure(this.record?.status !== 'pending', this.options.texts.notSettled)
    this.clearVerified()
  }

  /** The same for a write still in doubt, whose outcome the user has looked up. Never for money. */
  clearVerified(): void {
    const { storage, storageKey, texts } = this.options
    this.ensureCurrent()
    ensure(!this.sending, texts.notSettled)
    try {
      storage.removeItem(storageKey)
    } catch (cause) {
      throw new Error(texts.notCleared, { cause })
    }
    this.record = null
    this.persistenceError = ''
    this.emit()
  }

  /** The outcome of a write under way is never recorded; the next journal finds it in doubt. */
  dispose(): void {
    this.disposal.abort()
  }

  private phase(): JournalView<Attempt, Receipt>['phase'] {
    if (!this.record) return 'idle'
    if (this.record.status !== 'pending') return this.record.status
    return this.sending ? 'submitting' : 'uncertain'
  }

  private ensureCurrent(): void {
    if (!this.isCurrent()) throw new DOMException(this.options.texts.sessionEnded, 'AbortError')
  }

  private async submit(record: PendingRecord<Attempt, Receipt>): Promise<void> {
    const { attempt } = record
    this.sending = true
    this.emit()
    let outcome: JournalRecord<Attempt, Receipt>
    try {
      const reply = await this.options.send(attempt, this.disposal.signal)
      const receipt = this.options.parseReceipt(reply, attempt)
      outcome = { status: 'succeeded', attempt, receipt }
    } catch (error) {
      outcome = this.judgeFailure(record, error)
    }
    this.sending = false
    if (this.isCurrent()) this.settle(outcome)
  }

  private judgeFailure(
    { attempt, uncertain }: PendingRecord<Attempt, Receipt>,
    failure: unknown,
  ): JournalRecord<Attempt, Receipt> {
    const error = this.explain(failure)
    const isRefused = this.isRefusal(failure)
    // Once in doubt, a refusal may only be about the repetition: the first request can have worked.
    if (!uncertain && isRefused) return { status: 'rejected', attempt, error }
    return { status: 'pending', attempt, uncertain: true, error, isRetryRefused: isRefused }
  }

  protected isRefusal(failure: unknown): failure is ApiError {
    return (
      failure instanceof ApiError &&
      isDefiniteRefusal(failure) &&
      REFUSALS.includes(failure.status) &&
      // The service knows the id, however final it calls this answer.
      failure.details.code !== 'IDEMPOTENCY_CONFLICT'
    )
  }

  private explain(failure: unknown): string {
    const { texts } = this.options
    const hasFailed = failure instanceof ApiError && failure.status >= 500
    if (hasFailed && texts.serviceFailed) return texts.serviceFailed
    // What a request fails with that got no answer.
    if (failure instanceof TypeError) return texts.noAnswer
    return errorMessage(failure, texts.failed)
  }

  private settle(outcome: JournalRecord<Attempt, Receipt>): void {
    this.record = outcome
    try {
      this.store(outcome)
      this.persistenceError = ''
    } catch {
      this.persistenceError = this.options.texts.outcomeNotStored
    }
    this.emit()
  }

  private store(record: JournalRecord<Attempt, Receipt>): void {
    this.options.storage.setItem(this.options.storageKey, JSON.stringify(record))
  }

  private emit(): void {
    if (this.isCurrent()) this.options.onChange(this.view())
  }

  private restore(): JournalRecord<Attempt, Receipt> | null {
    const { storage, storageKey, texts } = this.options
    try {
      const stored = storage.getItem(storageKey)
      return stored === null ? null : this.parseRecord(JSON.parse(stored))
    } catch (cause) {
      // The record stays where it is: it may be all that is left of a write that happened.
      throw new Error(texts.unreadable, { cause })
    }
  }

  private parseRecord(value: unknown): JournalRecord<Attempt, Receipt> {
    ensure(isRecord(value), 'not a record')
    const { status, error } = value
    const attempt = this.options.parseAttempt(value.attempt)
    if (status === 'pending') {
      return { status, attempt, uncertain: true, error: this.options.texts.restored }
    }
    if (status === 'succeeded') {
      const parse = this.options.parseStoredReceipt ?? this.options.parseReceipt
      return { status, attempt, receipt: parse(value.receipt, attempt) }
    }
    ensure(status === 'rejected' && typeof error === 'string', 'not a known outcome')
    return { status, attempt, error }
  }
}

type PendingRecord<Attempt, Receipt> = Extract<
  JournalRecord<Attempt, Receipt>,
  { status: 'pending' }
>
