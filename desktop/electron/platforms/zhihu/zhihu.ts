import type { PlatformModule } from '../kit/platform-module.ts'
import { ZhihuPublishingAdapter } from './zhihu-adapter.ts'
import { ZHIHU_CHECKPOINTS } from './zhihu-receipt-checkpoint.ts'
import { ZHIHU_RECHECK } from './zhihu-recheck.ts'
import { ZHIHU_PAGES } from './zhihu-window.ts'

export const zhihu: PlatformModule = {
  platformKey: 'zhihu',
  createAdapter: (options) => new ZhihuPublishingAdapter(options),
  commandFunction: ZHIHU_PAGES.commandFunction,
  checkpoints: ZHIHU_CHECKPOINTS,
  recheck: ZHIHU_RECHECK,
}
