import type { PlatformModule } from '../kit/platform-module.ts'
import { BilibiliPublishingAdapter } from './bilibili-adapter.ts'
import { BILIBILI_CHECKPOINTS } from './bilibili-receipt-checkpoint.ts'
import { BILIBILI_RECHECK } from './bilibili-recheck.ts'
import { BILIBILI_PAGES } from './bilibili-window.ts'

export const bilibili: PlatformModule = {
  platformKey: 'bilibili',
  createAdapter: (options) => new BilibiliPublishingAdapter(options),
  commandFunction: BILIBILI_PAGES.commandFunction,
  checkpoints: BILIBILI_CHECKPOINTS,
  recheck: BILIBILI_RECHECK,
}
