import { contentSpec } from '../adapter-content.ts'
import { PageAdapter, type PageAdapterOptions } from '../page-adapter.ts'
import type { StagedPlatform, StagedShape } from './staged-platform.ts'
import { StagedRoad } from './staged-road.ts'

export interface StagedAdapterOptions<Shape extends StagedShape> extends PageAdapterOptions<Shape> {
  /** How often a list that shows the post under review is loaded again. */
  resultRefreshMs?: number
}

/** Publishes an article with two clicks, each of which the engine grants by itself. */
export class StagedAdapter<Shape extends StagedShape> extends PageAdapter<Shape> {
  readonly manualReceiptObservation = false

  constructor(platform: StagedPlatform<Shape>, options: StagedAdapterOptions<Shape>) {
    super(
      {
        ...platform,
        spec(content) {
          const { title, text, images } = contentSpec(content)
          return { title, text, images, ...platform.initialSpec }
        },
        road: (run) =>
          new StagedRoad(run, platform, {
            makeDraft: () => run.runSteps(platform.steps(run)),
            resultRefreshMs: options.resultRefreshMs,
          }),
      },
      options,
    )
  }
}
