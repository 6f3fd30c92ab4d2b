import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import { contentSpec, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import type { PreparedDraft } from '../kit/draft-hand-over.ts'
import { runAdapter, type Platform } from '../kit/run-adapter.ts'
import { prepareCsdnContent } from './csdn-content.ts'
import { csdnMarkdownFromHtml } from './csdn-markdown.ts'
import { csdnDraftRoad, CsdnRoad, type CsdnRoadOptions } from './csdn-road.ts'
import type { CsdnContent, CsdnShape } from './csdn-run.ts'
import { CSDN_TEXTS } from './csdn-texts.ts'
import { createCsdnPublishingWindow } from './csdn-window.ts'

export interface CsdnAdapterOptions extends AdapterOptions, CsdnRoadOptions {
  openWindow?: typeof createCsdnPublishingWindow
}

/** Publishes an article in the account's blog, through the Markdown editor. */
export class CsdnPublishingAdapter implements PublishingAdapter<CsdnContent> {
  readonly stagedSubmission = true
  readonly manualReceiptObservation = true

  private readonly options: CsdnAdapterOptions

  constructor(options: CsdnAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<CsdnContent> {
    const prepared = prepareCsdnContent(request.article)
    const content = await loadContent('csdn', prepared, request, this.options)
    // Last, so that a text without its images has no markers either.
    return { ...content, markdown: csdnMarkdownFromHtml(content.html) }
  }

  execute(request: ExecuteOptions<CsdnContent>): Promise<Receipt> {
    const platform = this.platform((run) => new CsdnRoad(run, this.options))
    return runAdapter(platform, request)
  }

  /** For diagnosis: fills the editor and leaves it to the user. It can't publish. */
  prepareDraft(request: ExecuteOptions<CsdnContent>): Promise<PreparedDraft> {
    return runAdapter(this.platform(csdnDraftRoad), request)
  }

  private platform<Result>(road: Platform<CsdnShape, Result>['road']): Platform<CsdnShape, Result> {
    return {
      platformKey: 'csdn',
      texts: CSDN_TEXTS,
      timing: this.options,
      prepare: (options) => this.prepare(options),
      spec: (content) => {
        const { title, text, images } = contentSpec(content)
        return { title, text, images, markdown: content.markdown }
      },
      openWindow: this.options.openWindow ?? createCsdnPublishingWindow,
      road,
    }
  }
}
