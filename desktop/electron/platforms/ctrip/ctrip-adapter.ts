import { PageAdapter, type PageAdapterOptions } from '../kit/page-adapter.ts'
import { prepareCtripContent } from './ctrip-content.ts'
import { CtripDiagnosisRoad } from './ctrip-diagnosis-road.ts'
import { requireCtripMaterialFacts } from './ctrip-material-facts.ts'
import { CtripRoad } from './ctrip-road.ts'
import type { CtripShape } from './ctrip-run.ts'
import { CTRIP_TEXTS, DIAGNOSIS_TEXTS } from './ctrip-texts.ts'
import { createCtripPublishingWindow } from './ctrip-window.ts'

export interface CtripAdapterOptions extends PageAdapterOptions<CtripShape> {
  /** Writes and compares the note, but never asks to publish it. */
  diagnosticOnly?: boolean
}

/** Publishes an article as a note of pictures and text, with its date and place. */
export class CtripPublishingAdapter extends PageAdapter<CtripShape> {
  readonly manualReceiptObservation = false

  constructor(options: CtripAdapterOptions) {
    const { diagnosticOnly } = options
    super(
      {
        platformKey: 'ctrip',
        texts: diagnosticOnly ? DIAGNOSIS_TEXTS : CTRIP_TEXTS,
        prepareContent(article) {
          requireCtripMaterialFacts(article, options)
          return prepareCtripContent(article)
        },
        spec: ({ title, text, images }, { article }) => ({
          title,
          text,
          imageCount: images.length,
          imageKeys: [],
          // Content that comes prepared doesn't get past the facts either.
          ...requireCtripMaterialFacts(article, options),
        }),
        openWindow: createCtripPublishingWindow,
        road: (run) => (diagnosticOnly ? new CtripDiagnosisRoad(run) : new CtripRoad(run)),
      },
      options,
    )
  }
}
