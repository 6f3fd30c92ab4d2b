/** What the host and the code in Baijiahao's pages agree on. */
import type { CommandTable } from '../../publishing/window/command-traits.ts'
import {
  PICKER_TRAITS,
  REVIEW_TRAITS,
  type PickerCommands,
  type ReviewCommands,
} from '../kit/staged/staged-commands.ts'

/** Marks the element whose file input may get the armed image. */
export const UPLOAD_ROOT = 'data-vyr-baijiahao-upload-root'

export interface BaijiahaoCommands extends PickerCommands, ReviewCommands {}

export const BAIJIAHAO_TRAITS: CommandTable<BaijiahaoCommands> = {
  ...PICKER_TRAITS,
  ...REVIEW_TRAITS,
}
