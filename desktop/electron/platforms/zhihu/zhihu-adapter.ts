import { contentSpec } from '../kit/adapter-content.ts'
import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareZhihuContent } from './zhihu-content.ts'
import { ZhihuRoad, type ZhihuRoadOptions } from './zhihu-road.ts'
import type { ZhihuShape } from './zhihu-run.ts'
import { ZHIHU_TEXTS } from './zhihu-texts.ts'
import { createZhihuPublishingWindow } from './zhihu-window.ts'

/** Publishes an article in the account's column. */
export class ZhihuPublishingAdapter extends PageAdapter<ZhihuShape> {
  readonly manualReceiptObservation = true

  constructor(options: PageAdapterOptions<ZhihuShape> & ZhihuRoadOptions) {
    super(
      {
        platformKey: 'zhihu',
        texts: ZHIHU_TEXTS,
        prepareContent: prepareZhihuContent,
        spec: (content) => ({ ...contentSpec(content), imageKeys: [] }),
        openWindow: createZhihuPublishingWindow,
        road: (run) => new ZhihuRoad(run, options),
      },
      options,
    )
  }
}
