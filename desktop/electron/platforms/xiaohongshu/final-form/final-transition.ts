import { randomUUID } from 'node:crypto'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { areDistinct } from '../../kit/lists.ts'
import type { XiaohongshuLayoutEvidence } from '../layout/layout-contract.ts'
import { validateXiaohongshuLayout } from '../layout/proof/layout-model.ts'
import { frozen, plainRecord } from '../shared/plain-data.ts'
import { must, reasonOf } from '../shared/refused.ts'
import {
  GRANTS_NOTHING,
  type FinalFields,
  type GrantsNothing,
  type XiaohongshuFinalForm,
} from './final-form-contract.ts'
import {
  cardIdentity,
  copyPlain,
  isDecoded,
  isFinalForm,
  type CardIdentity,
} from './final-form-record.ts'
import {
  canPublish,
  fieldNeeds,
  isGuardClosed,
  readFinalFields,
  sameText,
  type FieldNeeds,
} from './final-form-rules.ts'

const MATCHES_NEEDED = 2
const DOCUMENT_BINDING = /^[\w.:-]{1,128}$/u

type Phase =
  | 'prepared'
  | 'next-pending'
  | 'awaiting-final'
  | 'fields-required'
  | 'verifying-fields'
  | 'verified'
  | 'rejected'

interface TransitionContext extends XiaohongshuLayoutEvidence {
  finalFields: FinalFields
  /** Ties the transition to one run of the workflow. */
  documentBinding: string
  deadline: number
  now?: () => number
}

export interface TransitionSnapshot extends GrantsNothing {
  readonly phase: Phase
  readonly reason: string
  readonly expectedCardCount: number
  readonly observedCardCount: number
  readonly matchedReadCount: number
  readonly needs: FieldNeeds | null
  readonly sourceLayoutVerified: true
  readonly finalUiVerified: boolean
}

/** What the submission is later held to. It holds the note, and permits nothing. */
export interface XiaohongshuFinalReviewInput extends XiaohongshuLayoutEvidence, GrantsNothing {
  readonly version: 1
  readonly finalFields: FinalFields
  readonly finalForm: XiaohongshuFinalForm
  readonly cards: readonly CardIdentity[]
  readonly nextVerification: 'generated-card-content'
}

/** Throws for a context that doesn't agree with itself. */
export function createXiaohongshuFinalTransition(context: TransitionContext): FinalTransition {
  const { documentBinding, deadline, now = Date.now } = context
  const source = copyPlain(context.source)
  const layout = copyPlain(context.layout)
  const finalFields = readFinalFields(copyPlain(context.finalFields))
  const isSound =
    validateXiaohongshuLayout(source, layout).matches &&
    DOCUMENT_BINDING.test(documentBinding) &&
    Number.isFinite(deadline)
  if (!isSound || !finalFields || !sameText(finalFields.title, source.title)) {
    throw new Error('Invalid final transition context')
  }
  return new FinalTransition({ source, layout, finalFields, documentBinding, deadline, now })
}

/**
 * The passage from a verified layout to a verified form. It only compares what it is shown: the form
 * counts once two reads in a row show the same cards, the frozen fields and a ready button. Until the
 * cards are pinned an unfinished form is waited for; afterwards any change of them is final.
 */
export class FinalTransition {
  private readonly context: Required<TransitionContext>
  private phase: Phase = 'prepared'
  private reason = 'layout-verified'
  private nextToken: string | undefined
  private lastRead = 0
  private matchedReads = 0
  private pinnedCards: readonly CardIdentity[] | undefined
  private finalSnapshot: XiaohongshuFinalForm | undefined
  private needs: FieldNeeds | null = null

  constructor(context: Required<TransitionContext>) {
    this.context = context
  }

  /** Grants the one click on "下一步". */
  begin(input: object): TransitionSnapshot & { nextAttempt?: boolean; nextToken?: string } {
    let grant = {}
    this.judge('invalid-host-input', () => {
      this.admit(input, [])
      grant = { nextAttempt: false }
      if (this.phase !== 'prepared') return
      this.nextToken = randomUUID()
      this.enter('next-pending', 'next-action-required')
      grant = { nextAttempt: true, nextToken: this.nextToken }
    })
    return Object.freeze({ ...this.snapshot(), ...grant })
  }

  confirmNext(input: object): TransitionSnapshot {
    return this.judge('invalid-host-input', () => {
      const { nextToken, clicked } = this.admit(input, ['nextToken', 'clicked'])
      must(this.phase === 'next-pending' && nextToken === this.nextToken, 'next-action-unconfirmed')
      must(clicked === true, 'next-action-failed')
      this.enter('awaiting-final', 'awaiting-final-dom')
    })
  }

  observe(input: object): TransitionSnapshot {
    return this.judge('invalid-final-observation', () => {
      const { readOrdinal, guard, finalForm } = this.admit(input, ['readOrdinal', 'finalForm'])
      must(this.phase !== 'prepared' && this.phase !== 'next-pending', 'next-action-unconfirmed')
      must(isWhole(readOrdinal, this.lastRead + 1), 'read-replayed')
      this.lastRead = readOrdinal
      if (!isRecord(finalForm) || finalForm.ready !== true) {
        return this.awaitCards('final-dom-unconfirmed', 'final-dom-changed')
      }
      must(isGuardClosed(guard, { needsForm: true }), 'final-guard-unavailable')
      must(isFinalForm(finalForm), 'invalid-final-observation')
      this.compareCards(finalForm)
      if (this.pinnedCards) this.compareFields(finalForm)
    })
  }

  cancel(): TransitionSnapshot {
    this.reject('cancelled')
    return this.snapshot()
  }

  snapshot(): TransitionSnapshot {
    return frozen({
      phase: this.phase,
      reason: this.reason,
      expectedCardCount: this.context.layout.totalCards,
      observedCardCount: this.pinnedCards?.length ?? 0,
      matchedReadCount: this.matchedReads,
      needs: this.needs,
      sourceLayoutVerified: true,
      finalUiVerified: this.phase === 'verified',
      ...GRANTS_NOTHING,
    })
  }

  getReviewInput(input: object): XiaohongshuFinalReviewInput | undefined {
    const { finalUiVerified } = this.judge('invalid-host-input', () => {
      const { guard } = this.admit(input, [])
      must(isGuardClosed(guard, { needsForm: true }), 'final-guard-unavailable')
    })
    const { finalSnapshot: finalForm, pinnedCards: cards } = this
    if (!finalUiVerified || !finalForm || !cards) return undefined
    const { source, layout, finalFields } = this.context
    return frozen({
      version: 1,
      source,
      layout,
      finalFields,
      finalForm,
      cards,
      nextVerification: 'generated-card-content',
      ...GRANTS_NOTHING,
    })
  }

  private judge(forBadInput: string, operation: () => void): TransitionSnapshot {
    try {
      if (this.phase !== 'rejected') operation()
    } catch (error) {
      this.reject(reasonOf(error, forBadInput))
    }
    return this.snapshot()
  }

  /** Every input names the document and brings a fresh status of the guard. */
  private admit<Key extends string>(value: object, keys: readonly Key[]) {
    const input = plainRecord(copyPlain(value), ['documentBinding', 'guard', ...keys])
    if (!input) throw new Error('Invalid transition data')
    must(input.documentBinding === this.context.documentBinding, 'document-changed')
    must(this.hasTimeLeft(), 'transition-expired')
    must(isGuardClosed(input.guard, { needsForm: false }), 'final-guard-unavailable')
    return input
  }

  private hasTimeLeft(): boolean {
    try {
      const now = this.context.now()
      return Number.isFinite(now) && now < this.context.deadline
    } catch {
      return false
    }
  }

  private compareCards({ cards }: XiaohongshuFinalForm): void {
    const states = cards.map(({ uploadState }) => uploadState)
    must(!states.includes('failed'), 'final-upload-failed')
    if (states.includes('pending')) {
      return this.awaitCards('final-upload-pending', 'final-cards-changed')
    }
    must(cards.length === this.context.layout.totalCards, 'final-card-count-mismatch')
    const identities = cards.map(cardIdentity)
    const keys = identities.map(({ key }) => key)
    must(!keys.includes(''), 'final-card-identity-unconfirmed')
    must(areDistinct(keys), 'duplicate-final-card')
    const pinned = this.pinnedCards ?? identities
    must(JSON.stringify(pinned) === JSON.stringify(identities), 'final-cards-changed')
    if (cards.every(isDecoded)) this.pinnedCards = pinned
    else this.awaitCards('final-decode-pending', 'final-decode-changed')
  }

  private awaitCards(whileWaiting: string, oncePinned: string): void {
    must(!this.pinnedCards, oncePinned)
    this.reason = whileWaiting
  }

  private compareFields(form: XiaohongshuFinalForm): void {
    this.needs = fieldNeeds(form, this.context.finalFields)
    if (Object.values(this.needs).includes(true)) {
      must(this.phase !== 'verified', 'final-fields-changed')
      return this.enter('fields-required', 'final-fields-required')
    }
    if (!canPublish(form)) {
      must(this.phase !== 'verified', 'final-control-changed')
      return this.enter('verifying-fields', 'final-control-unconfirmed')
    }
    this.finalSnapshot = form
    const matches = this.matchedReads + 1
    if (matches >= MATCHES_NEEDED) this.enter('verified', 'final-ui-verified', MATCHES_NEEDED)
    else this.enter('verifying-fields', 'fresh-final-read-required', matches)
  }

  private reject(reason: string): void {
    if (this.phase !== 'rejected') this.enter('rejected', reason)
  }

  private enter(phase: Phase, reason: string, matchedReads = 0): void {
    this.phase = phase
    this.reason = reason
    this.matchedReads = matchedReads
  }
}
