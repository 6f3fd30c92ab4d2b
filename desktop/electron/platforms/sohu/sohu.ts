import { SOHU_EDITORS } from '../../accounts/login-rules/platform-editors.ts'
import type { PlatformModule } from '../kit/platform-module.ts'
import { qualificationEditor } from '../kit/platform-window.ts'
import { SohuPublishingAdapter } from './sohu-adapter.ts'
import { SOHU_RECHECK } from './sohu-recheck.ts'
import { createSohuPublishingWindow, SOHU_PAGES } from './sohu-window.ts'

export const sohu: PlatformModule = {
  platformKey: 'sohu',
  createAdapter: (options) => new SohuPublishingAdapter(options),
  commandFunction: SOHU_PAGES.commandFunction,
  recheck: SOHU_RECHECK,
  qualificationEditor: qualificationEditor('sohu', SOHU_EDITORS[0], createSohuPublishingWindow),
}
