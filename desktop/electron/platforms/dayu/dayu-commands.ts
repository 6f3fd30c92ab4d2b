/** What the host and the code in Dayu's pages agree on. */
import {
  LOOKS_UNLESS_TOLD,
  OPENS_PICKER,
  type CommandTable,
  UPLOADS,
} from '../../publishing/window/command-traits.ts'
import type { PickerAnswer, PublicCheck, UploadOffer } from '../kit/common-commands.ts'
import {
  STAGED_TRAITS,
  type StagedCommands,
  type StagedSpec,
} from '../kit/staged/staged-commands.ts'

export interface DayuCommands extends StagedCommands {
  image: { input: { marker: string } & UploadOffer; answer: PickerAnswer & ImageProgress }
  imageConfirm: { input: { marker: string }; answer: ImageProgress }

  cover: { input: { write?: boolean }; answer: CoverSlots }
  coverOpen: { input: { slot: number }; answer: { opened: boolean; fromBody?: boolean } }
  coverUpload: { input: { slot: number } & UploadOffer; answer: PickerAnswer & CoverProgress }
  coverConfirm: { input: { slot: number }; answer: CoverProgress }

  public: { input: StagedSpec; answer: PublicCheck & { ambiguous: boolean } }
}

export interface ImageProgress {
  inserted?: boolean
  failed?: boolean
  ambiguous?: boolean
  reason?: string
}

export interface CoverSlots {
  /** The page shows a cover. */
  ready: boolean
  /** It hasn't switched to the single cover yet. */
  pending?: boolean
  slots?: number
  unsupported?: boolean
  ambiguous?: boolean
}

export interface CoverProgress {
  ready?: boolean
  failed?: boolean
  reason?: string
}

export const DAYU_TRAITS: CommandTable<DayuCommands> = {
  ...STAGED_TRAITS,
  image: OPENS_PICKER,
  imageConfirm: UPLOADS,
  cover: { ...LOOKS_UNLESS_TOLD, ownDialog: true },
  coverOpen: UPLOADS,
  coverUpload: OPENS_PICKER,
  coverConfirm: UPLOADS,
}
