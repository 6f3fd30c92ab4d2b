/** What the host and the code in NetEase's pages agree on. */
import {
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

export interface NeteaseCommands
  extends
    Pick<CommonCommands<ContentSpec>, 'guard' | 'intent' | 'submit-target' | 'public'>,
    ResultCommands {
  inspect: { input: NoInput; answer: NeteaseInspection }
  fill: { input: { title: string; html: string }; answer: { filled: boolean } }
  check: { input: ContentSpec; answer: DraftCheck }
  ai: { input: { write?: boolean }; answer: DeclarationState & { pending?: boolean } }
  cover: { input: { write?: boolean }; answer: CoverState }
  fields: {
    input: { write?: false }
    answer: { ready: boolean; missing: number; cover: CoverState }
  }

  'image-select': { input: { marker: string }; answer: { selected: boolean } }
  image: { input: { marker: string }; answer: { opened: boolean } }
  imageUpload: { input: { marker: string } & UploadOffer; answer: PickerAnswer }
  imageConfirm: { input: { marker: string }; answer: { confirmed: boolean } }
}

export interface NeteaseInspection extends EditorInspection {
  enrollmentRequired?: boolean
  verification?: boolean
  /** The page has loaded and shows nothing at all. */
  blank?: boolean
  /** The body lies in a frame. */
  iframe?: boolean
  titleMin?: number
  titleMax?: number
}

export interface CoverState {
  /** The page has exactly one area for the cover. */
  known: boolean
  ready: boolean
  ambiguous?: boolean
  keys?: string[]
}

export const NETEASE_TRAITS: CommandTable<NeteaseCommands> = {
  ...COMMON_TRAITS,
  fill: WRITES,
  ai: LOOKS_UNLESS_TOLD,
  cover: { ...LOOKS_UNLESS_TOLD, ownDialog: true },
  fields: LOOKS_UNLESS_TOLD,
  'image-select': UPLOADS,
  image: OPENS_PICKER,
  imageUpload: OPENS_PICKER,
  imageConfirm: UPLOADS,
}
