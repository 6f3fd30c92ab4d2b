import type {
  ExecuteOptions,
  PrepareOptions,
  PublishingAdapter,
  Receipt,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import { applyImagePolicy, loadContent, type AdapterOptions } from '../kit/adapter-content.ts'
import { runAdapter } from '../kit/run-adapter.ts'
import { prepareCtripContent } from './ctrip-content.ts'
import { CtripDiagnosisRoad } from './ctrip-diagnosis-road.ts'
import { requireCtripMaterialFacts } from './ctrip-material-facts.ts'
import { CtripRoad } from './ctrip-road.ts'
import type { CtripShape } from './ctrip-run.ts'
import { CTRIP_TEXTS, DIAGNOSIS_TEXTS } from './ctrip-texts.ts'
import { createCtripPublishingWindow } from './ctrip-window.ts'

export interface CtripAdapterOptions extends AdapterOptions {
  openWindow?: typeof createCtripPublishingWindow
  /** Writes and compares the note, but never asks to publish it. */
  diagnosticOnly?: boolean
}

/** Publishes an article as a note of pictures and text, with its date and place. */
export class CtripPublishingAdapter implements PublishingAdapter {
  readonly stagedSubmission = true

  private readonly options: CtripAdapterOptions

  constructor(options: CtripAdapterOptions) {
    this.options = options
  }

  async prepare(request: PrepareOptions): Promise<LoadedContent> {
    requireCtripMaterialFacts(request.article, this.options)
    return loadContent('ctrip', prepareCtripContent(request.article), request, this.options)
  }

  execute(request: ExecuteOptions): Promise<Receipt> {
    const { diagnosticOnly } = this.options
    const { article } = request
    return runAdapter<CtripShape>(
      {
        platformKey: 'ctrip',
        texts: diagnosticOnly ? DIAGNOSIS_TEXTS : CTRIP_TEXTS,
        timing: this.options,
        prepare: (options) => this.prepare(options),
        spec: ({ title, text, images }) => ({
          title,
          text,
          imageCount: images.length,
          imageKeys: [],
          // Content that comes prepared doesn't get past the facts either.
          ...requireCtripMaterialFacts(article, this.options),
        }),
        openWindow: this.options.openWindow ?? createCtripPublishingWindow,
        road: (run) => (diagnosticOnly ? new CtripDiagnosisRoad(run) : new CtripRoad(run)),
      },
      applyImagePolicy(request),
    )
  }
}
