import type { PickerCommands, ReviewCommands } from '../kit/staged/staged-commands.ts'

/** What the host and the code in Baijiahao's pages agree on. */
export interface BaijiahaoCommands extends PickerCommands, ReviewCommands {}
