import type { PlatformModule } from '../kit/platform-module.ts'
import { WechatMpPublishingAdapter } from './wechat-mp-adapter.ts'
import { WECHAT_MP_CHECKPOINTS } from './wechat-mp-receipt-checkpoint.ts'
import { WECHAT_MP_RECHECK } from './wechat-mp-recheck.ts'
import { WECHAT_MP_PAGES } from './wechat-mp-window.ts'

export const wechatMp: PlatformModule = {
  platformKey: 'wechat_mp',
  createAdapter: (options) => new WechatMpPublishingAdapter(options),
  commandFunction: WECHAT_MP_PAGES.commandFunction,
  checkpoints: WECHAT_MP_CHECKPOINTS,
  recheck: WECHAT_MP_RECHECK,
}
