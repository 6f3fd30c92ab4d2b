/** The places that a platform has for page functions. A pack can fill these and add none. */
import type { PlatformKey } from '#bridge/platforms.ts'

/** Their editors keep the images in a model that only the page's own world can read. */
const PLATFORMS_WITH_MODEL: readonly PlatformKey[] = ['xiaohongshu', 'bilibili']

/** One function serves all of these on Xiaohongshu's layout page. */
export const LAYOUT_CONTROL_COMMANDS = [
  'layout-begin',
  'layout-start-target',
  'layout-started',
  'layout-template-tab-target',
  'layout-template-select-target',
  'layout-cover-tab-target',
  'layout-cover-none-target',
  'layout-author-off-target',
  'layout-duration-off-target',
  'layout-summary-off-target',
  'layout-controls-state',
  'layout-next-target',
  'layout-next-started',
] as const

export type LayoutControlCommand = (typeof LAYOUT_CONTROL_COMMANDS)[number]

/** Commands that a function of their own serves, in place of the platform's `command`. */
const XIAOHONGSHU_ISOLATED_NAMES = [
  'source-previews-begin',
  'source-previews-state',
  'layout-read',
  'final-form-read',
  'longform-public',
  'creator-published-tab-target',
  'creator-manager-read',
  'final-controls-state',
  'final-gallery-expand-target',
  'final-title-target',
  'final-caption-target',
  'final-form-guard-install',
  'final-form-guard-status',
  'final-form-guard-arm',
  'final-form-guard-revoke',
  'final-form-guard-intent',
  ...LAYOUT_CONTROL_COMMANDS,
] as const

export type XiaohongshuIsolatedCommand = (typeof XIAOHONGSHU_ISOLATED_NAMES)[number]

export function functionSlotsOf(platformKey: PlatformKey): readonly string[] {
  const slots = ['command', 'runtimeState']
  return PLATFORMS_WITH_MODEL.includes(platformKey) ? [...slots, 'readPageData'] : slots
}

export function isolatedCommandsOf(platformKey: PlatformKey): readonly string[] {
  return platformKey === 'xiaohongshu' ? XIAOHONGSHU_ISOLATED_NAMES : []
}
