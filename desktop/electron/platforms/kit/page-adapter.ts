import type {
  ClaimedArticle,
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent, PreparedContent } from '../../publishing/content/prepared-content.ts'
import { applyImagePolicy, loadContent, type AdapterOptions } from './adapter-content.ts'
import type { RunShape } from './adapter-run.ts'
import { runAdapter, type Platform } from './run-adapter.ts'

export interface PageShape extends RunShape {
  content: LoadedContent
}

/** What one platform tells the adapter that they all share. */
export interface PagePlatform<Shape extends PageShape, Result = Receipt> extends Omit<
  Platform<Shape, Result>,
  'timing' | 'prepare'
> {
  prepareContent: (article: ClaimedArticle) => PreparedContent
}

export interface PageAdapterOptions<Shape extends PageShape> extends AdapterOptions {
  openWindow?: PagePlatform<Shape>['openWindow']
}

/** Publishes an article through the platform's editor, with the images of its text. */
export abstract class PageAdapter<Shape extends PageShape> implements PublishingAdapter<
  Shape['content']
> {
  readonly stagedSubmission = true
  abstract readonly manualReceiptObservation: boolean

  protected readonly platform: PagePlatform<Shape>
  private readonly options: PageAdapterOptions<Shape>

  constructor(platform: PagePlatform<Shape>, options: PageAdapterOptions<Shape>) {
    this.platform = platform
    this.options = options
  }

  /** A platform whose content holds more than this overrides it; the compiler doesn't ask for that. */
  async prepare(request: PrepareOptions): Promise<Shape['content']> {
    const { platformKey, prepareContent } = this.platform
    return loadContent(platformKey, prepareContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions<Shape['content']>): Promise<Receipt> {
    return this.run(this.platform, request)
  }

  protected run<Result>(
    platform: PagePlatform<Shape, Result>,
    request: ExecuteOptions<Shape['content']>,
  ): Promise<Result> {
    const { options } = this
    return runAdapter<Shape, Result>(
      {
        ...platform,
        timing: options,
        prepare: (wanted) => this.prepare(wanted),
        openWindow: options.openWindow ?? platform.openWindow,
      },
      applyImagePolicy(request),
    )
  }
}
