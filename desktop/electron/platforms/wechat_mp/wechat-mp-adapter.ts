import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
  RecoverReceiptOptions,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { contentSpec, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import { runAdapter } from '../kit/run-adapter.ts'
import { prepareWechatMpContent } from './wechat-mp-content.ts'
import { WECHAT_MP_NOTIFICATION_POLICY } from './wechat-mp-intent.ts'
import { recoverWechatMpReceipt } from './wechat-mp-receipt-recovery.ts'
import { WechatMpRoad } from './wechat-mp-road.ts'
import type { WechatMpShape } from './wechat-mp-run.ts'
import { WECHAT_MP_TEXTS } from './wechat-mp-texts.ts'
import { createWechatMpPublishingWindow } from './wechat-mp-window.ts'

export interface WechatMpAdapterOptions extends AdapterOptions {
  openWindow?: typeof createWechatMpPublishingWindow
  /** How long the public page may show something else than the article. */
  verificationMs?: number
}

/** Publishes an article on an Official Account's page. Its followers are never notified. */
export class WechatMpPublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true

  private readonly options: WechatMpAdapterOptions

  constructor(options: WechatMpAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    return loadContent('wechat_mp', prepareWechatMpContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    const { options } = this
    return runAdapter<WechatMpShape>(
      {
        platformKey: 'wechat_mp',
        texts: WECHAT_MP_TEXTS,
        timing: options,
        prepare: (wanted) => this.prepare(wanted),
        spec: (content) => ({
          ...contentSpec(content),
          html: content.html,
          imageKeys: [],
          notificationPolicy: WECHAT_MP_NOTIFICATION_POLICY,
        }),
        openWindow: options.openWindow ?? createWechatMpPublishingWindow,
        road: (run) => new WechatMpRoad(run, options.verificationMs),
      },
      request,
    )
  }

  recoverReceipt(request: RecoverReceiptOptions): Promise<Receipt> {
    return recoverWechatMpReceipt(request)
  }
}
