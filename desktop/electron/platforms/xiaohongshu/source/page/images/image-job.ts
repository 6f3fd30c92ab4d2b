/** The one image that is being placed. Its job stays on the document until the next replaces it. */
import { selectMarker } from '../../../../../page/editing.ts'
import { documentMarks } from '../../../../kit/page/page-basics.ts'
import type { BindingStore } from '../../../shared/page/source-slots.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import type { ImageAnswer } from '../../source-commands.ts'

export type ImageJob = BoundJob | DialogJob

/** In the long-form editor, whose toolbar opens the file chooser at the caret. */
export interface BoundJob {
  longForm: true
  marker: string
  entry: HTMLElement
  attempt: string
  store: BindingStore
  /** The marker's paragraph. */
  block: Element
  /** The exact text before the marker. */
  rawPrefix: string
  /** The body's exact text with the marker, and without. */
  beforeText: string
  expectedText: string
  beforeSources: string[]
  phase: 'marker-selected' | 'position-check' | 'position-ready' | 'picker-opened'
  /** The first failure; every later command answers it. */
  failed?: string
  candidate?: Candidate
  accepted: boolean
}

/** The image that appeared after the chooser was opened, on its way to being bound. */
export interface Candidate {
  img: HTMLImageElement
  block: Element
  blob: string
  /** How many looks in a row have found it decoded. */
  reads: number
  key?: string
  position?: number
}

/** In an editor whose image entry opens an upload dialog, or carries a file input. */
export interface DialogJob {
  longForm: false
  marker: string
  entry: HTMLElement
  /** The text before the marker, in the form for comparing. */
  prefix: string
  /** The keys of the body's images before this one. */
  before: string[]
  /** The keys of the images that the dialog showed before the upload. */
  previewBefore?: string[]
  uploadInput?: HTMLInputElement
  localClicked?: boolean
  nativeChanged?: boolean
  selectedKey?: string
  /** The dialog's insert button has been clicked. */
  confirmed?: boolean
}

export const jobSlot = () => documentMarks<{ __vyrXhsImageUpload: ImageJob }>()

export interface MarkerPlace {
  node: Node
  rawPrefix: string
}

export function selectMarkerPlace(body: HTMLElement, marker: string): MarkerPlace | undefined {
  const selection = selectMarker(body, marker) ? getSelection() : null
  const node = selection?.anchorNode
  if (!node) return undefined
  const before = node.textContent?.slice(0, selection.anchorOffset)
  return { node, rawPrefix: `${textBefore(body, node)}${before}` }
}

function positionRefusal(reason: string): ImageAnswer {
  return { opened: false, prepared: false, ready: false, reason, stage: 'position-unconfirmed' }
}

/** Ends the job for good: a caret that has once been lost is not sought again. */
export function stopPosition(job: BoundJob, reason: string): ImageAnswer {
  job.failed ??= reason
  return positionRefusal(job.failed)
}
