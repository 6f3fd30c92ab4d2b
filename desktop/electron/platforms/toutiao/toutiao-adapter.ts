import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareToutiaoContent, TOUTIAO_PUBLISH_OPTIONS } from './toutiao-content.ts'
import { ToutiaoRoad } from './toutiao-road.ts'
import type { ToutiaoShape } from './toutiao-run.ts'
import { TOUTIAO_TEXTS } from './toutiao-texts.ts'
import { createToutiaoPublishingWindow } from './toutiao-window.ts'

/** Publishes an article with a cover of its own images, and without advertising. */
export class ToutiaoPublishingAdapter extends PageAdapter<ToutiaoShape> {
  readonly manualReceiptObservation = false

  constructor(options: PageAdapterOptions<ToutiaoShape>) {
    super(
      {
        platformKey: 'toutiao',
        texts: TOUTIAO_TEXTS,
        prepareContent: prepareToutiaoContent,
        spec: ({ title, text, images }) => ({
          title,
          text,
          images: images.map(({ marker }) => ({ marker })),
          imageKeys: [],
          allowNoCover: images.length === 0,
          ...TOUTIAO_PUBLISH_OPTIONS,
        }),
        openWindow: createToutiaoPublishingWindow,
        road: (run) => new ToutiaoRoad(run),
      },
      options,
    )
  }
}
