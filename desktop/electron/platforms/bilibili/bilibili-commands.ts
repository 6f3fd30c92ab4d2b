/** What the host and the code in Bilibili's pages agree on. */
import { LOOKS_UNLESS_TOLD, type CommandTable } from '../../publishing/window/command-traits.ts'
import type { PublicCheck } from '../kit/common-commands.ts'
import {
  PICKER_TRAITS,
  type PickerCommands,
  type StagedSpec,
} from '../kit/staged/staged-commands.ts'

/** Marks the element whose file input may get the armed image. */
export const UPLOAD_ROOT = 'data-vyr-bilibili-upload-root'
/** Makes a file input, clicks it and removes it, all within its own click. */
export const IMAGE_TOOL = 'eva3-toolbar-image'

export interface BilibiliCommands extends PickerCommands {
  fields: { input: { topics: readonly string[]; write?: false }; answer: TopicFields }
  public: {
    input: StagedSpec
    answer: PublicCheck & { imagesMatch: boolean; observedImages: number }
  }
}

/** Topics are only looked at: none is ever `selected` or `applied`. */
export interface TopicFields {
  ready: boolean
  topics: {
    expected: readonly string[]
    selected: []
    applied: false
    buttonPresent?: true
    reason: string
  }
}

export const BILIBILI_TRAITS: CommandTable<BilibiliCommands> = {
  ...PICKER_TRAITS,
  fields: LOOKS_UNLESS_TOLD,
}
