/** The page commands of all stages, as one window answers them. */
import type { XiaohongshuIsolatedCommand } from '../../publishing/scripts/page-function-slots.ts'
import {
  LOOKS,
  LOOKS_AT_RESULT,
  LOOKS_AT_UPLOAD,
  LOOKS_UNLESS_TOLD,
  OPENS_PICKER,
  UPLOADS,
  WRITES,
  type CommandTable,
} from '../../publishing/window/command-traits.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'
import { COMMON_TRAITS } from '../kit/common-commands.ts'
import type { SourceCommands } from './source/source-commands.ts'

type XiaohongshuCommands = SourceCommands

/** The window as the stages drive it, without what the platform's own window adds. */
export type XiaohongshuHost = PublishingWindow<XiaohongshuCommands>

const SOURCE_TRAITS: CommandTable<SourceCommands> = {
  ...COMMON_TRAITS,
  'composer-open-target': { ...LOOKS, approach: true },
  fill: WRITES,
  'source-check': LOOKS,
  image: OPENS_PICKER,
  'image-prepare': UPLOADS,
  'image-ready': LOOKS_AT_UPLOAD,
  imageUpload: OPENS_PICKER,
  imageConfirm: UPLOADS,
  ai: LOOKS_UNLESS_TOLD,
  'ai-native-begin': WRITES,
  'ai-native-state': LOOKS,
  'ai-native-complete': WRITES,
  'ai-guide-close-target': LOOKS,
  'ai-open-target': LOOKS,
  'ai-select-target': LOOKS,
}

const ISOLATED_TRAITS: CommandTable<Record<XiaohongshuIsolatedCommand, unknown>> = {
  'source-previews-begin': WRITES,
  'source-previews-state': LOOKS,
  'layout-read': LOOKS,
  'layout-begin': WRITES,
  'layout-start-target': LOOKS,
  'layout-started': LOOKS,
  'layout-template-tab-target': LOOKS,
  'layout-template-select-target': LOOKS,
  'layout-cover-tab-target': LOOKS,
  'layout-cover-none-target': LOOKS,
  'layout-author-off-target': LOOKS,
  'layout-duration-off-target': LOOKS,
  'layout-summary-off-target': LOOKS,
  'layout-controls-state': LOOKS,
  'layout-next-target': LOOKS,
  'layout-next-started': LOOKS,
  'final-controls-state': LOOKS,
  'final-gallery-expand-target': LOOKS,
  'final-title-target': LOOKS,
  'final-caption-target': LOOKS,
  'final-form-read': LOOKS,
  'final-form-guard-install': WRITES,
  'final-form-guard-status': LOOKS,
  'final-form-guard-arm': WRITES,
  'final-form-guard-revoke': WRITES,
  'final-form-guard-intent': LOOKS,
  'longform-public': LOOKS_AT_RESULT,
  'creator-published-tab-target': LOOKS,
  'creator-manager-read': LOOKS,
}

export const XIAOHONGSHU_TRAITS = { ...SOURCE_TRAITS, ...ISOLATED_TRAITS }
