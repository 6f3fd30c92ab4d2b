import type { PlatformModule } from '../kit/platform-module.ts'
import { XIAOHONGSHU_CHECKPOINTS } from './receipt/receipt-checkpoint.ts'
import { XiaohongshuPublishingAdapter } from './xiaohongshu-adapter.ts'
import { XIAOHONGSHU_PAGES } from './xiaohongshu-pages.ts'
import { XIAOHONGSHU_RECHECK } from './xiaohongshu-recheck.ts'

export const xiaohongshu: PlatformModule = {
  platformKey: 'xiaohongshu',
  createAdapter: (options) => new XiaohongshuPublishingAdapter(options),
  commandFunction: XIAOHONGSHU_PAGES.commandFunction,
  checkpoints: XIAOHONGSHU_CHECKPOINTS,
  recheck: XIAOHONGSHU_RECHECK,
}
