import type { PrepareOptions } from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { marksOf, publishFail } from '../../publishing/publishing-error.ts'
import { contentSpec } from '../kit/adapter-content.ts'
import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareNeteaseContent } from './netease-content.ts'
import { neteaseRoad, type NeteaseRoadOptions } from './netease-road.ts'
import type { NeteaseShape } from './netease-run.ts'
import { NETEASE_TEXTS } from './netease-texts.ts'
import { createNeteasePublishingWindow } from './netease-window.ts'

/** Publishes an article in the user's creator account. */
export class NeteasePublishingAdapter extends PageAdapter<NeteaseShape> {
  readonly manualReceiptObservation = true

  constructor(options: PageAdapterOptions<NeteaseShape> & NeteaseRoadOptions) {
    super(
      {
        platformKey: 'netease',
        texts: NETEASE_TEXTS,
        prepareContent: prepareNeteaseContent,
        spec: contentSpec,
        openWindow: createNeteasePublishingWindow,
        road: (run) => neteaseRoad(run, options),
      },
      options,
    )
  }

  override async prepare(request: PrepareOptions): Promise<LoadedContent> {
    try {
      return await super.prepare(request)
    } catch (error) {
      if (marksOf(error).code || request.signal.aborted) throw error
      return publishFail('NE_CONTENT_PREPARE_FAILED', '网易号正文整备失败，请检查文章内容后重试')
    }
  }
}
