import { contentSpec } from '../kit/adapter-content.ts'
import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareWechatMpContent } from './wechat-mp-content.ts'
import { WECHAT_MP_NOTIFICATION_POLICY } from './wechat-mp-intent.ts'
import { recoverWechatMpReceipt } from './wechat-mp-receipt-recovery.ts'
import { WechatMpRoad } from './wechat-mp-road.ts'
import type { WechatMpShape } from './wechat-mp-run.ts'
import { WECHAT_MP_TEXTS } from './wechat-mp-texts.ts'
import { createWechatMpPublishingWindow } from './wechat-mp-window.ts'

export interface WechatMpAdapterOptions extends PageAdapterOptions<WechatMpShape> {
  /** How long the public page may show something else than the article. */
  verificationMs?: number
}

/** Publishes an article on an Official Account's page. Its followers are never notified. */
export class WechatMpPublishingAdapter extends PageAdapter<WechatMpShape> {
  readonly manualReceiptObservation = false
  readonly recoverReceipt = recoverWechatMpReceipt

  constructor(options: WechatMpAdapterOptions) {
    super(
      {
        platformKey: 'wechat_mp',
        texts: WECHAT_MP_TEXTS,
        prepareContent: prepareWechatMpContent,
        spec: (content) => ({
          ...contentSpec(content),
          html: content.html,
          imageKeys: [],
          notificationPolicy: WECHAT_MP_NOTIFICATION_POLICY,
        }),
        openWindow: createWechatMpPublishingWindow,
        road: (run) => new WechatMpRoad(run, options.verificationMs),
      },
      options,
    )
  }
}
