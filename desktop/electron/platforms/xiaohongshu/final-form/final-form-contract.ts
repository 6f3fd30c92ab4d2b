/** What the host and the code in the final form agree on. */
import type { NoInput, PageClickTarget } from '../../../publishing/window/command-contract.ts'
import { TOPIC_LIMITS } from '../shared/topic-tokens.ts'

/** Texts are measured in UTF-16 units. */
export const FINAL_LIMITS = Object.freeze({
  title: 1000,
  /** What we write; the form may be found to hold up to `caption`. */
  typedCaption: 1000,
  caption: 10_000,
  ...TOPIC_LIMITS,
  cards: 48,
  address: 4096,
  naturalSize: 100_000,
  elements: 20_000,
})

export const PERMIT_MS = 10_000

export interface FinalFields {
  readonly title: string
  readonly caption: string
  readonly topics: readonly string[]
  readonly declareAI: boolean
}

/** The first call binds the controls to the fields; a later one may repeat them, unchanged. */
export interface ControlsInput extends Partial<Omit<FinalFields, 'declareAI'>> {
  readonly bindingId: string
}

export interface ControlsState {
  ready: boolean
  reason: string
  titleMatches: boolean
  titleEmpty: boolean
  /** It holds the platform's suggestion, in a form that came after the binding, and nobody typed. */
  titleReplaceable: boolean
  titleSelected: boolean
  captionConfigured: boolean
  captionMatches: boolean
  captionEmpty: boolean
  titleFocused: boolean
  captionFocused: boolean
  topicsMatch: boolean
  expanded: boolean
  cardCount: number
  pendingCount: number
  failedCount: number
  decodedCount: number
  allowPublish: false
}

/** Refusals of the controls that a form in the making causes. Any other breaks the binding. */
export const SETTLING_REASONS: readonly unknown[] = [
  'final-form-pending',
  'final-controls-hidden',
  'cards-unconfirmed',
  'gallery-unconfirmed',
  'gallery-expand-unconfirmed',
]

export const GRANTS_NOTHING = Object.freeze({
  allowPublish: false,
  sourceRasterLineageVerified: false,
  rasterContentVerified: false,
} as const)

export type GrantsNothing = typeof GRANTS_NOTHING

export interface CardImage {
  readonly src: string
  readonly currentSrc: string
  readonly naturalWidth: number
  readonly naturalHeight: number
}

export interface FinalCard extends CardImage {
  readonly index: number
  readonly number: number
  readonly uploadState: 'pending' | 'failed' | 'settled'
  readonly srcset: boolean
  readonly complete: boolean
}

export type HostFlags = Readonly<
  Record<
    'isPublish' | 'isSaveDraft' | 'submitDisabled' | 'submitLoading' | 'saveDisabled',
    boolean | null
  >
>

/**
 * Holds the note's texts and signed addresses: it is compared, never logged. Two records are compared
 * by their JSON text, so the order in which the reader builds one counts.
 */
export interface XiaohongshuFinalForm extends GrantsNothing {
  readonly version: 1
  readonly ready: true
  readonly complete: true
  readonly cardCount: number
  readonly cards: readonly FinalCard[]
  readonly title: string
  readonly caption: string
  readonly topics: readonly string[]
  readonly ai: { readonly selected: boolean; readonly menuOpen: boolean }
  readonly host: HostFlags
}

/** The one form that a permit lets out. */
export interface ExpectedNote extends FinalFields {
  readonly cards: readonly CardImage[]
}

export interface XiaohongshuFinalArmInput {
  readonly nonce: string
  /** Milliseconds since the epoch, at most `PERMIT_MS` ahead. */
  readonly expiresAt: number
  readonly expected: ExpectedNote
}

export type HostState = 'absent' | 'ambiguous' | 'unknown' | 'unique'

export interface XiaohongshuFinalGuardStatus {
  installed: boolean
  bindingMatches: boolean
  hostState: HostState
  /** Only while armed. */
  allowPublish: boolean
  blockedEvents: number
  lastBlockReason: string | null
  reason: string
}

export interface XiaohongshuFinalGuardIntent {
  /** The permit's, once its publish event has passed. */
  nonce: string | null
  consumed: boolean
  revoked: boolean
  armed: boolean
  blockedEvents: number
  reason: string
}

interface FinalRefusal {
  ready: false
  reason: string
  allowPublish: false
}

type Target = { input: ControlsInput; answer: PageClickTarget | ControlsState | FinalRefusal }
type Status = { input: NoInput; answer: XiaohongshuFinalGuardStatus }

export type FinalFormCommands = {
  'final-controls-state': { input: ControlsInput; answer: ControlsState | FinalRefusal }
  'final-gallery-expand-target': Target
  'final-title-target': Target
  'final-caption-target': Target
  'final-form-read': { input: NoInput; answer: XiaohongshuFinalForm | FinalRefusal }
  'final-form-guard-install': Status
  'final-form-guard-status': Status
  'final-form-guard-arm': { input: XiaohongshuFinalArmInput; answer: XiaohongshuFinalGuardStatus }
  'final-form-guard-revoke': Status
  'final-form-guard-intent': { input: NoInput; answer: XiaohongshuFinalGuardIntent }
}
