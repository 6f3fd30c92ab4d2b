import { DAYU_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import type { PlatformModule } from '../kit/platform-module.ts'
import { qualificationEditor } from '../kit/platform-window.ts'
import { DayuPublishingAdapter } from './dayu-adapter.ts'
import { DAYU_RECHECK } from './dayu-recheck.ts'
import { createDayuPublishingWindow, DAYU_PAGES } from './dayu-window.ts'

export const dayu: PlatformModule = {
  platformKey: 'dayu',
  createAdapter: (options) => new DayuPublishingAdapter(options),
  commandFunction: DAYU_PAGES.commandFunction,
  recheck: DAYU_RECHECK,
  qualificationEditor: qualificationEditor('dayu', DAYU_EDITOR, createDayuPublishingWindow),
}
