import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../../publishing/content/prepared-content.ts'
import { contentSpec, loadContent, type AdapterOptions } from '../adapter-content.ts'
import { runAdapter } from '../run-adapter.ts'
import type { StagedPlatform, StagedShape } from './staged-platform.ts'
import { StagedRoad } from './staged-road.ts'

export interface StagedAdapterOptions<Shape extends StagedShape> extends AdapterOptions {
  openWindow?: StagedPlatform<Shape>['openWindow']
  /** How often a list that shows the post under review is loaded again. */
  resultRefreshMs?: number
}

/** Publishes an article with two clicks, each of which the engine grants by itself. */
export class StagedAdapter<Shape extends StagedShape> implements PublishingAdapter {
  readonly stagedSubmission = true

  private readonly platform: StagedPlatform<Shape>
  private readonly options: StagedAdapterOptions<Shape>

  constructor(platform: StagedPlatform<Shape>, options: StagedAdapterOptions<Shape>) {
    this.platform = platform
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    const { platformKey, prepareContent } = this.platform
    return loadContent(platformKey, prepareContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions<Shape['content']>): Promise<Receipt> {
    const { platform, options } = this
    return runAdapter<Shape>(
      {
        platformKey: platform.platformKey,
        texts: platform.texts,
        timing: options,
        prepare: (wanted) => this.prepare(wanted),
        spec(content) {
          const { title, text, images } = contentSpec(content)
          return { title, text, images, ...platform.initialSpec }
        },
        openWindow: options.openWindow ?? platform.openWindow,
        road: (run) =>
          new StagedRoad(run, platform, {
            prepareDraft: () => run.runSteps(platform.steps(run)),
            resultRefreshMs: options.resultRefreshMs,
          }),
      },
      request,
    )
  }
}
