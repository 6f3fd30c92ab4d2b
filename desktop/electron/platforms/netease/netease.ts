import { NETEASE_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import type { PlatformModule } from '../kit/platform-module.ts'
import { qualificationEditor } from '../kit/platform-window.ts'
import { NeteasePublishingAdapter } from './netease-adapter.ts'
import { NETEASE_RECHECK } from './netease-recheck.ts'
import { createNeteasePublishingWindow, NETEASE_PAGES } from './netease-window.ts'

export const netease: PlatformModule = {
  platformKey: 'netease',
  createAdapter: (options) => new NeteasePublishingAdapter(options),
  commandFunction: NETEASE_PAGES.commandFunction,
  recheck: NETEASE_RECHECK,
  qualificationEditor: qualificationEditor(
    'netease',
    NETEASE_EDITOR,
    createNeteasePublishingWindow,
  ),
}
