import { all } from '../../../../page/elements.ts'
import type { Editor } from '../../../../page/editing.ts'
import type { ImageAnswer, ImageRequest, UploadPurpose } from '../staged-commands.ts'
import type { DraftRules } from './staged-draft.ts'

/** The one upload that a document has in hand. The next insertion replaces it. */
export interface Upload {
  purpose: UploadPurpose
  /** The element from which the picker was opened. */
  scope: HTMLElement
  /** Each is offered for one click. */
  confirmedButtons: WeakSet<Element>
  /** The host has delivered the file. */
  injected?: boolean
  /** Takes the place of file and preview where the picture is one that the platform has already. */
  confirmChoice?: (picker: HTMLElement) => ImageAnswer
}

/** What differs between the platforms whose pickers are driven by real clicks. */
export interface PickerRules {
  draft: DraftRules
  /** The document's mark that holds the upload. */
  mark: string
  rootAttribute: string
  pickers: () => HTMLElement[]
  coverAreas: () => HTMLElement[]
  imageButtons: () => HTMLElement[]
  /** The image button that makes its file input only when it is clicked. */
  transientButton?: string
  /** Clears away what would lie over the controls. */
  beforeInsertion?: () => void
  /** The part of the cover area that holds its entry, where that isn't all of it. */
  coverEntryArea?: (area: HTMLElement) => Element | null
  /** Begins a cover that is picked from the body. Undefined when that isn't as the host expects. */
  chooseFromBody?: (
    area: HTMLElement,
    editor: Editor,
    request: ImageRequest,
  ) => Upload['confirmChoice']
  /** Why the picker doesn't show exactly the one picture yet; undefined when it does. */
  refusePreview: (picker: HTMLElement, upload: Upload) => ImageAnswer | undefined
}

export function findUpload({ mark }: PickerRules): Upload | undefined {
  return Reflect.get(document, mark) as Upload | undefined
}

export function beginUpload({ mark }: PickerRules, upload: Omit<Upload, 'confirmedButtons'>): void {
  Reflect.set(document, mark, { ...upload, confirmedButtons: new WeakSet() })
}

/** Marks the one element in which the window's next click may open the file chooser. */
export function markChooserRoot(
  { rootAttribute }: PickerRules,
  root: Element,
  nativeScope: NonNullable<ImageAnswer['nativeScope']>,
): ImageAnswer {
  for (const marked of all(document, `[${rootAttribute}]`)) marked.removeAttribute(rootAttribute)
  root.setAttribute(rootAttribute, nativeScope)
  return { nativeScope }
}
