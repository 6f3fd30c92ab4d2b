import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
  RecoverReceiptOptions,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { applyImagePolicy, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import { runAdapter } from '../kit/run-adapter.ts'
import { recoverXiaohongshuReceipt } from './receipt/receipt-recovery.ts'
import { prepareXiaohongshuContent } from './xiaohongshu-content.ts'
import { XiaohongshuRoad } from './xiaohongshu-road.ts'
import type { XiaohongshuShape } from './xiaohongshu-run.ts'
import { XIAOHONGSHU_TEXTS } from './xiaohongshu-texts.ts'
import { createXiaohongshuPublishingWindow } from './xiaohongshu-window.ts'

export interface XiaohongshuAdapterOptions extends AdapterOptions {
  openWindow?: typeof createXiaohongshuPublishingWindow
}

/** Publishes an article as a long-form note. */
export class XiaohongshuPublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true

  private readonly options: XiaohongshuAdapterOptions

  constructor(options: XiaohongshuAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    const content = prepareXiaohongshuContent(request.article)
    return loadContent('xiaohongshu', content, request, this.options)
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    return runAdapter<XiaohongshuShape>(
      {
        platformKey: 'xiaohongshu',
        texts: XIAOHONGSHU_TEXTS,
        timing: this.options,
        prepare: (options) => this.prepare(options),
        spec: ({ title, text, images }) => ({
          title,
          text,
          images: images.map(({ marker }) => ({ marker })),
          imageKeys: [],
        }),
        openWindow: this.options.openWindow ?? createXiaohongshuPublishingWindow,
        road: (run) => new XiaohongshuRoad(run),
        completeRetained: (browser) => (receipt) => browser.completeRetainedReceipt(receipt),
      },
      applyImagePolicy(request),
    )
  }

  recoverReceipt(request: RecoverReceiptOptions): Promise<Receipt> {
    return recoverXiaohongshuReceipt(request)
  }
}
