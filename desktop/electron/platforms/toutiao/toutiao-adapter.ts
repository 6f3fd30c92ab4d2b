import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { applyImagePolicy, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import { runAdapter } from '../kit/run-adapter.ts'
import { prepareToutiaoContent, TOUTIAO_PUBLISH_OPTIONS } from './toutiao-content.ts'
import { ToutiaoRoad } from './toutiao-road.ts'
import type { ToutiaoShape } from './toutiao-run.ts'
import { TOUTIAO_TEXTS } from './toutiao-texts.ts'
import { createToutiaoPublishingWindow } from './toutiao-window.ts'

export interface ToutiaoAdapterOptions extends AdapterOptions {
  openWindow?: typeof createToutiaoPublishingWindow
}

/** Publishes an article with a cover of its own images, and without advertising. */
export class ToutiaoPublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true

  private readonly options: ToutiaoAdapterOptions

  constructor(options: ToutiaoAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    return loadContent('toutiao', prepareToutiaoContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    return runAdapter<ToutiaoShape>(
      {
        platformKey: 'toutiao',
        texts: TOUTIAO_TEXTS,
        timing: this.options,
        prepare: (options) => this.prepare(options),
        spec: ({ title, text, images }) => ({
          title,
          text,
          images: images.map(({ marker }) => ({ marker })),
          imageKeys: [],
          allowNoCover: images.length === 0,
          ...TOUTIAO_PUBLISH_OPTIONS,
        }),
        openWindow: this.options.openWindow ?? createToutiaoPublishingWindow,
        road: (run) => new ToutiaoRoad(run),
      },
      applyImagePolicy(request),
    )
  }
}
