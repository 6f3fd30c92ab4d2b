import type { PlatformModule } from '../kit/platform-module.ts'
import { ToutiaoPublishingAdapter } from './toutiao-adapter.ts'
import { TOUTIAO_RECHECK } from './toutiao-recheck.ts'
import { TOUTIAO_PAGES } from './toutiao-window.ts'

export const toutiao: PlatformModule = {
  platformKey: 'toutiao',
  createAdapter: (options) => new ToutiaoPublishingAdapter(options),
  commandFunction: TOUTIAO_PAGES.commandFunction,
  recheck: TOUTIAO_RECHECK,
}
