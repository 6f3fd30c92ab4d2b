import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { marksOf, publishFail } from '../../publishing/publishing-error.ts'
import { contentSpec, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import { runAdapter } from '../kit/run-adapter.ts'
import { prepareNeteaseContent } from './netease-content.ts'
import { neteaseRoad, type NeteaseRoadOptions } from './netease-road.ts'
import type { NeteaseShape } from './netease-run.ts'
import { NETEASE_TEXTS } from './netease-texts.ts'
import { createNeteasePublishingWindow } from './netease-window.ts'

export interface NeteaseAdapterOptions extends AdapterOptions, NeteaseRoadOptions {
  openWindow?: typeof createNeteasePublishingWindow
}

/** Publishes an article in the user's creator account. */
export class NeteasePublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true
  readonly manualReceiptObservation = true

  private readonly options: NeteaseAdapterOptions

  constructor(options: NeteaseAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    try {
      const content = prepareNeteaseContent(request.article)
      return await loadContent('netease', content, request, this.options)
    } catch (error) {
      if (marksOf(error).code || request.signal.aborted) throw error
      return publishFail('NE_CONTENT_PREPARE_FAILED', '网易号正文整备失败，请检查文章内容后重试')
    }
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    return runAdapter<NeteaseShape>(
      {
        platformKey: 'netease',
        texts: NETEASE_TEXTS,
        timing: this.options,
        prepare: (options) => this.prepare(options),
        spec: contentSpec,
        openWindow: this.options.openWindow ?? createNeteasePublishingWindow,
        road: (run) => neteaseRoad(run, this.options),
      },
      request,
    )
  }
}
