import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { contentSpec, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import { runAdapter } from '../kit/run-adapter.ts'
import { prepareZhihuContent } from './zhihu-content.ts'
import { ZhihuRoad, type ZhihuRoadOptions } from './zhihu-road.ts'
import type { ZhihuShape } from './zhihu-run.ts'
import { ZHIHU_TEXTS } from './zhihu-texts.ts'
import { createZhihuPublishingWindow } from './zhihu-window.ts'

export interface ZhihuAdapterOptions extends AdapterOptions, ZhihuRoadOptions {
  openWindow?: typeof createZhihuPublishingWindow
}

/** Publishes an article in the account's column. */
export class ZhihuPublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true
  readonly manualReceiptObservation = true

  private readonly options: ZhihuAdapterOptions

  constructor(options: ZhihuAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    return loadContent('zhihu', prepareZhihuContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    return runAdapter<ZhihuShape>(
      {
        platformKey: 'zhihu',
        texts: ZHIHU_TEXTS,
        timing: this.options,
        prepare: (options) => this.prepare(options),
        spec: (content) => ({ ...contentSpec(content), imageKeys: [] }),
        openWindow: this.options.openWindow ?? createZhihuPublishingWindow,
        road: (run) => new ZhihuRoad(run, this.options),
      },
      request,
    )
  }
}
