import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { contentSpec, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import type { PreparedDraft } from '../kit/draft-hand-over.ts'
import { runAdapter, type Road } from '../kit/run-adapter.ts'
import type { DraftMode } from './sohu-commands.ts'
import { prepareSohuContent } from './sohu-content.ts'
import { sohuDraftRoad, sohuRoad, type SohuRoadOptions } from './sohu-road.ts'
import type { SohuRun, SohuShape } from './sohu-run.ts'
import { SOHU_TEXTS } from './sohu-texts.ts'
import { createSohuPublishingWindow } from './sohu-window.ts'

export interface SohuAdapterOptions extends AdapterOptions, SohuRoadOptions {
  openWindow?: typeof createSohuPublishingWindow
}

/** Publishes an article in the user's creator account. */
export class SohuPublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true
  readonly manualReceiptObservation = true

  private readonly options: SohuAdapterOptions

  constructor(options: SohuAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    return loadContent('sohu', prepareSohuContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    return this.run(request, (run) => sohuRoad(run, this.options))
  }

  /** Fills the editor and leaves it to the user. Works for an account that may not publish yet. */
  prepareDraft(request: ExecuteOptions): Promise<PreparedDraft> {
    return this.run({ ...request, automatic: false }, sohuDraftRoad, { draftOnly: true })
  }

  private run<Result>(
    request: ExecuteOptions,
    road: (run: SohuRun) => Road<Result>,
    mode?: DraftMode,
  ): Promise<Result> {
    const { sohuDeclaration } = request.task
    return runAdapter<SohuShape, Result>(
      {
        platformKey: 'sohu',
        texts: SOHU_TEXTS,
        timing: this.options,
        prepare: (options) => this.prepare(options),
        spec: (content) => ({ ...contentSpec(content), sohuDeclaration, ...mode }),
        openWindow: this.options.openWindow ?? createSohuPublishingWindow,
        road,
      },
      request,
    )
  }
}
