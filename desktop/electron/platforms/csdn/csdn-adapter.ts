import type { ExecuteOptions, PrepareOptions } from '../../publishing/adapter-contract.ts'
import { contentSpec } from '../kit/adapter-content.ts'
import type { PreparedDraft } from '../kit/draft-hand-over.ts'
import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareCsdnContent } from './csdn-content.ts'
import { csdnMarkdownFromHtml } from './csdn-markdown.ts'
import { csdnDraftRoad, CsdnRoad, type CsdnRoadOptions } from './csdn-road.ts'
import type { CsdnContent, CsdnShape } from './csdn-run.ts'
import { CSDN_TEXTS } from './csdn-texts.ts'
import { createCsdnPublishingWindow } from './csdn-window.ts'

/** Publishes an article in the account's blog, through the Markdown editor. */
export class CsdnPublishingAdapter extends PageAdapter<CsdnShape> {
  readonly manualReceiptObservation = true

  constructor(options: PageAdapterOptions<CsdnShape> & CsdnRoadOptions) {
    super(
      {
        platformKey: 'csdn',
        texts: CSDN_TEXTS,
        prepareContent: prepareCsdnContent,
        spec(content) {
          const { title, text, images } = contentSpec(content)
          return { title, text, images, markdown: content.markdown }
        },
        openWindow: createCsdnPublishingWindow,
        road: (run) => new CsdnRoad(run, options),
      },
      options,
    )
  }

  override async prepare(request: PrepareOptions): Promise<CsdnContent> {
    const content = await super.prepare(request)
    // Last, so that a text without its images has no markers either.
    return { ...content, markdown: csdnMarkdownFromHtml(content.html) }
  }

  /** For diagnosis: fills the editor and leaves it to the user. It can't publish. */
  prepareDraft(request: ExecuteOptions<CsdnContent>): Promise<PreparedDraft> {
    return this.run({ ...this.platform, road: csdnDraftRoad }, request)
  }
}
