/** What the host and the code in Sohu's pages agree on. */
import {
  LOOKS_AT_UPLOAD,
  LOOKS_UNLESS_TOLD,
  OPENS_PICKER,
  type CommandTable,
  UPLOADS,
  WRITES,
} from '../../publishing/window/command-traits.ts'
import type { NoInput } from '../../publishing/window/command-contract.ts'
import {
  COMMON_TRAITS,
  type CommonCommands,
  type ContentSpec,
  type DeclarationState,
  type DraftCheck,
  type EditorInspection,
  type PickerAnswer,
  type ResultCommands,
  type UploadOffer,
} from '../kit/common-commands.ts'

export interface SohuCommands
  extends
    Pick<CommonCommands<SohuSpec>, 'guard' | 'intent' | 'submit-target' | 'public'>,
    ResultCommands {
  inspect: { input: DraftMode; answer: SohuInspection }
  fill: { input: { title: string; html: string }; answer: { filled: boolean } }
  check: { input: ContentSpec; answer: DraftCheck }

  image: { input: { marker: string }; answer: { opened: boolean } }
  imageUpload: { input: { marker: string } & UploadOffer; answer: PickerAnswer }
  imageConfirm: { input: { marker: string }; answer: { confirmed: boolean; blocker?: Blocker } }
  'image-settle': {
    input: { marker: string }
    answer: { settled: boolean; imageKey?: string; reason?: string }
  }

  cover: { input: NoInput; answer: CoverState & { fromBodyAvailable: boolean; available: boolean } }
  coverFromBody: { input: { imageKey?: string }; answer: CoverProgress }
  coverUpload: { input: UploadOffer; answer: PickerAnswer }
  coverConfirm: { input: NoInput; answer: { confirmed: boolean } }

  fields: { input: { write?: boolean } & Partial<FieldValues>; answer: FieldsState }
  ai: { input: { declaration?: Declaration; write?: boolean }; answer: DeclarationReading }
}

export type Declaration = 'none' | 'fiction' | 'ai' | 'marketing' | 'reprint' | 'opinion'

export interface DraftMode {
  /** Nothing may be submitted. Once the guard has been told so, it holds for the whole document. */
  draftOnly?: boolean
}

export interface SohuSpec extends ContentSpec, DraftMode {
  sohuDeclaration?: Declaration
}

/** The declaration that a task asks for, if it asks for any. */
export function wantedDeclaration(task: {
  sohuDeclaration?: Declaration
  declareAI: boolean
}): Declaration | undefined {
  return task.sohuDeclaration ?? (task.declareAI ? 'ai' : undefined)
}

export type Blocker =
  | 'account-review-rejected'
  | 'real-name-required'
  | 'account-setup-required'
  | 'unsupported-content-type'
  | 'page-not-found'

/** What any command answers in place of its own answer while the page is in the way. */
export interface Obstacle {
  blocker?: Blocker
  promptType?: Blocker
  verification?: boolean
  login?: boolean
}

export interface SohuInspection extends EditorInspection, Obstacle {
  /** The body lies in a frame. */
  iframe?: boolean
  /** The list's own entry to the editor was clicked. */
  entryOpened?: boolean
  /** A draft can be written, but not published. */
  publicationBlocker?: Blocker
}

export interface CoverState {
  /** The page has exactly one area for the cover. */
  known: boolean
  ready: boolean
  /** The platform fills an empty cover by itself. */
  optional?: boolean
  ambiguous?: boolean
  keys?: string[]
  reason?: string
}

export interface CoverProgress {
  ready: boolean
  reason: string
  /** Waiting will not help. */
  terminal?: boolean
  clicked: boolean
}

export interface FieldValues {
  summary: string
  keywords: string
  topics: readonly string[]
}

export interface FieldsState {
  ready: boolean
  /** How many required fields are still wrong. */
  missing: number
  cover: CoverState
  declaration: DeclarationReading
  topics: TopicState
}

export interface DeclarationReading extends DeclarationState {
  /** The page has the area for the six declarations. */
  known?: boolean
  selected?: Declaration
  reason?: string
}

export interface TopicState {
  known: boolean
  available: boolean
  reason: string
  ok?: boolean
  selected?: string[]
  expected?: readonly string[]
  matched?: string[]
}

export const SOHU_TRAITS: CommandTable<SohuCommands> = {
  ...COMMON_TRAITS,
  fill: WRITES,
  image: OPENS_PICKER,
  imageUpload: OPENS_PICKER,
  imageConfirm: UPLOADS,
  'image-settle': UPLOADS,
  cover: LOOKS_AT_UPLOAD,
  coverFromBody: UPLOADS,
  coverUpload: OPENS_PICKER,
  coverConfirm: UPLOADS,
  fields: LOOKS_UNLESS_TOLD,
  ai: LOOKS_UNLESS_TOLD,
}
