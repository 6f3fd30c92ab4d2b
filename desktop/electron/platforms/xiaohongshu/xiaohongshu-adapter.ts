import type { PrepareOptions } from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { recoverXiaohongshuReceipt } from './receipt/xiaohongshu-receipt-recovery.ts'
import { prepareXiaohongshuContent, requireFewCards } from './xiaohongshu-content.ts'
import { XiaohongshuRoad } from './xiaohongshu-road.ts'
import type { XiaohongshuShape } from './xiaohongshu-run.ts'
import { XIAOHONGSHU_TEXTS } from './xiaohongshu-texts.ts'
import { createXiaohongshuPublishingWindow } from './xiaohongshu-window.ts'

/** Publishes an article as a long-form note. */
export class XiaohongshuPublishingAdapter extends PageAdapter<XiaohongshuShape> {
  readonly manualReceiptObservation = false
  readonly recoverReceipt = recoverXiaohongshuReceipt

  constructor(options: PageAdapterOptions<XiaohongshuShape>) {
    super(
      {
        platformKey: 'xiaohongshu',
        texts: XIAOHONGSHU_TEXTS,
        prepareContent: prepareXiaohongshuContent,
        spec: ({ title, text, images }) => ({
          title,
          text,
          images: images.map(({ marker }) => ({ marker })),
          imageKeys: [],
        }),
        openWindow: createXiaohongshuPublishingWindow,
        road: (run) => new XiaohongshuRoad(run),
        completeRetained: (browser) => (receipt) => browser.completeRetainedReceipt(receipt),
      },
      options,
    )
  }

  override async prepare(request: PrepareOptions): Promise<LoadedContent> {
    const content = await super.prepare(request)
    requireFewCards(content)
    return content
  }
}
