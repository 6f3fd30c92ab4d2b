import type { ExecuteOptions } from '../../publishing/adapter-contract.ts'
import { contentSpec } from '../kit/adapter-content.ts'
import type { PreparedDraft } from '../kit/draft-hand-over.ts'
import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareSohuContent } from './sohu-content.ts'
import { sohuDraftRoad, sohuRoad, type SohuRoadOptions } from './sohu-road.ts'
import type { SohuShape } from './sohu-run.ts'
import { SOHU_TEXTS } from './sohu-texts.ts'
import { createSohuPublishingWindow } from './sohu-window.ts'

/** Publishes an article in the user's creator account. */
export class SohuPublishingAdapter extends PageAdapter<SohuShape> {
  readonly manualReceiptObservation = true

  constructor(options: PageAdapterOptions<SohuShape> & SohuRoadOptions) {
    super(
      {
        platformKey: 'sohu',
        texts: SOHU_TEXTS,
        prepareContent: prepareSohuContent,
        spec: (content, { task: { sohuDeclaration } }) => ({
          ...contentSpec(content),
          sohuDeclaration,
        }),
        openWindow: createSohuPublishingWindow,
        road: (run) => sohuRoad(run, options),
      },
      options,
    )
  }

  /** Fills the editor and leaves it to the user. Works for an account that may not publish yet. */
  prepareDraft(request: ExecuteOptions): Promise<PreparedDraft> {
    const { platform } = this
    return this.run(
      {
        ...platform,
        spec: (...claim) => ({ ...platform.spec(...claim), draftOnly: true }),
        road: sohuDraftRoad,
      },
      { ...request, automatic: false },
    )
  }
}
