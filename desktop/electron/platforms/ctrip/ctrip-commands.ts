/** What the host and the code in Ctrip's pages agree on. */
import {
  LOOKS,
  LOOKS_UNLESS_TOLD,
  OPENS_PICKER,
  type CommandTable,
  WRITES,
} from '../../publishing/window/command-traits.ts'
import type { NoInput, PageClickTarget } from '../../publishing/window/command-contract.ts'
import {
  COMMON_TRAITS,
  type CommonCommands,
  type ContentCheck,
  type DeclarationState,
  type EditorInspection,
  type Expected,
  type GuardInput,
  type PickerAnswer,
  type Refusal,
  type UploadOffer,
} from '../kit/common-commands.ts'

export interface PublicationPlace {
  source: 'company-profile' | 'article'
  name: string
  address: string
}

/** Without `publicationVersion` a note can be written and compared, but never published. */
export interface CtripFacts {
  publicationVersion?: 2
  dateFactConfigured: boolean
  placeFactConfigured: boolean
  publicationLocation?: PublicationPlace
  /** YYYY-MM-DD; empty when a person must choose it. */
  publicationDate?: string
}

/** The body holds text only; the images stand in a gallery beside it. */
export interface NoteSpec {
  title: string
  text: string
  imageCount?: number
  imageKeys?: readonly string[]
}

export type CtripSpec = NoteSpec & CtripFacts

/** The title's editor and the body's, which differ only in their order. */
export type EditorIndex = 0 | 1
export type ArticleField = 'date' | 'place'

type OfField<Answer> = { input: { field: ArticleField }; answer: Answer }

export interface CtripCommands extends Pick<CommonCommands<NoteSpec>, 'intent' | 'public'> {
  inspect: { input: NoInput; answer: EditorInspection & { login: boolean; editorCount: number } }
  openComposer: { input: NoInput; answer: { opened: boolean; ready?: boolean } }
  images: { input: UploadOffer; answer: PickerAnswer }
  uploads: { input: { includeImageKeys?: boolean }; answer: GalleryState }
  focus: {
    input: { index: EditorIndex; expectedTitle: string }
    answer: { ok: true; x: number; y: number } | { ok: false; reason: string }
  }
  'input-state': {
    input: { index: EditorIndex; expectedTitle: string; expectedText: string }
    answer: {
      ready: true
      focused: boolean
      empty: boolean
      matches: boolean
      titleMatches: boolean
    }
  }
  check: {
    input: CtripSpec & { declareAI: boolean; includeDiagnostics?: boolean }
    answer: NoteCheck
  }
  ai: { input: { write?: boolean }; answer: DeclarationState }

  fields: { input: { write?: boolean }; answer: FieldsState }
  'field-target': OfField<PageClickTarget | Refusal>
  'field-input-state': OfField<{ focused: boolean; value: string }>
  'field-filled': OfField<{ ok: boolean }>
  'field-release': OfField<{ ok: true }>

  guard: { input: GuardInput<CtripSpec> & { singleUse?: boolean }; answer: { installed: boolean } }
  'submit-target': {
    input: Expected<CtripSpec> & { blockedSteps?: readonly string[] }
    answer: PageClickTarget | Refusal
  }
  'result-target': { input: NoInput; answer: PageClickTarget | Refusal }
}

export interface GalleryState {
  count: number
  pending: boolean
  failed: boolean
  imageKeys?: string[]
}

export interface NoteCheck extends ContentCheck {
  /** The one selected place; empty when there is none. */
  location: string
  diagnostics?: Record<string, boolean | number | undefined>
}

/** Whether the form shows the article's date and place. */
export interface FactsState {
  dateReaderSupported: boolean
  poiReaderSupported: boolean
  dateVerified: boolean
  poiVerified: boolean
  factsVerified: boolean
}

export interface FieldsState extends FactsState {
  ready: boolean
  dateAttempted: boolean
  searchAttempted: boolean
  searchReady: boolean
  /** The search results that are the article's place, up to 2. */
  matchCount: number
  selectionCount: number
}

export const CTRIP_TRAITS: CommandTable<CtripCommands> = {
  ...COMMON_TRAITS,
  openComposer: WRITES,
  images: OPENS_PICKER,
  uploads: LOOKS,
  focus: WRITES,
  'input-state': LOOKS,
  ai: LOOKS_UNLESS_TOLD,
  fields: LOOKS_UNLESS_TOLD,
  // They keep notes in the page of which field is being filled.
  'field-target': WRITES,
  'field-input-state': LOOKS,
  'field-filled': WRITES,
  'field-release': WRITES,
}
