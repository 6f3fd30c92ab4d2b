import type { PlatformModule } from '../kit/platform-module.ts'
import { BaijiahaoPublishingAdapter } from './baijiahao-adapter.ts'
import { BAIJIAHAO_RECHECK } from './baijiahao-recheck.ts'
import { BAIJIAHAO_PAGES } from './baijiahao-window.ts'

export const baijiahao: PlatformModule = {
  platformKey: 'baijiahao',
  createAdapter: (options) => new BaijiahaoPublishingAdapter(options),
  commandFunction: BAIJIAHAO_PAGES.commandFunction,
  recheck: BAIJIAHAO_RECHECK,
}
