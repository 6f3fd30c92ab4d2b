import type { PlatformModule } from '../kit/platform-module.ts'
import { CtripPublishingAdapter } from './ctrip-adapter.ts'
import { CTRIP_RECHECK } from './ctrip-recheck.ts'
import { CTRIP_PAGES } from './ctrip-window.ts'

export const ctrip: PlatformModule = {
  platformKey: 'ctrip',
  createAdapter: (options) => new CtripPublishingAdapter(options),
  commandFunction: CTRIP_PAGES.commandFunction,
  recheck: CTRIP_RECHECK,
}
