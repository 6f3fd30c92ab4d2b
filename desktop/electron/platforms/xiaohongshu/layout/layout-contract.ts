/** What the host and the code in the layout page agree on. */

/** Budgets of our own checks. They say nothing about what the platform accepts. */
export const XHS_LAYOUT_LIMITS = Object.freeze({
  cards: 48,
  images: 20,
  items: 5000,
  text: 100_000,
  title: 1000,
  metadata: 10_000,
  assetKey: 2048,
  imageUrl: 4096,
})

export const MAX_NATURAL_SIZE = 1_000_000

export interface TextItem {
  readonly kind: 'text'
  readonly text: string
}

/** The reader names no asset key: the host derives it and compares it with the one it has pinned. */
export interface ObservedImage {
  readonly kind: 'image'
  readonly src: string
  readonly currentSrc: string
  readonly complete: boolean
  readonly naturalWidth: number
  readonly naturalHeight: number
  readonly srcset: boolean
}

export interface CoverCard<Image> {
  readonly index: 0
  readonly kind: 'cover'
  readonly title: string
  readonly author: string
  readonly summary: string
  readonly decorations: readonly Image[]
}

export interface BodyCard<Image> {
  readonly index: number
  readonly kind: 'body'
  readonly items: readonly (TextItem | Image)[]
}

type Cards<Image> = readonly [CoverCard<Image>, ...BodyCard<Image>[]]

/** Holds the article and signed addresses: it is compared, never logged. */
export type XiaohongshuLayoutReadback =
  | { ready: false; reason: string }
  | { ready: true; version: 1; complete: boolean; totalCards: number; cards: Cards<ObservedImage> }

export interface ImageRow {
  readonly kind: 'image'
  readonly assetKey: string
  readonly src: string
  readonly currentSrc: string
  readonly decoded: boolean
  readonly srcset: boolean
}

/** Two models are compared by their JSON text, so the order of the members counts. */
export interface XiaohongshuLayoutModel {
  readonly version: 1
  readonly bindingId: string
  readonly complete: boolean
  readonly totalCards: number
  readonly cards: Cards<ImageRow>
}

export interface PlacedImage {
  readonly assetKey: string
  /** The comparison text of everything before the image. */
  readonly prefixText: string
}

/** What the laid-out note must hold. It is made from the host's data before the layout starts. */
export interface XiaohongshuSourceCertificate {
  readonly version: 1
  readonly bindingId: string
  readonly title: string
  readonly text: string
  readonly images: readonly PlacedImage[]
  readonly cover: {
    readonly author: string
    readonly summary: string
    readonly decorationKeys: readonly string[]
  }
}

/** Never leaves the host. It proves that the data agree and permits nothing. */
export interface XiaohongshuLayoutEvidence {
  readonly source: XiaohongshuSourceCertificate
  readonly layout: XiaohongshuLayoutModel
}

/** The settings that leave nothing but the title on the cover, in the order in which they are made. */
export const COVER_SETTINGS = [
  { flag: 'coverPanelVisible', action: 'layout-cover-tab' },
  { flag: 'coverNoneSelected', action: 'layout-cover-none' },
  { flag: 'authorOff', action: 'layout-author-off' },
  { flag: 'durationOff', action: 'layout-duration-off' },
  { flag: 'summaryOff', action: 'layout-summary-off' },
] as const

export type CoverFlags = Record<(typeof COVER_SETTINGS)[number]['flag'], boolean>
