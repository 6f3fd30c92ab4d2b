/** What the page tells after a failure: bounded counts, flags and fixed words, never its own text. */
import { fieldText, textNodesOf } from '../../../page/editing.ts'
import { all, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import type { ContentSpec } from '../../kit/common-commands.ts'
import { sameList } from '../../kit/lists.ts'
import { CONTENT_IMAGES, isLoaded, pinnedImages, sourceOf } from '../../kit/page/images.ts'
import type {
  BodyObservation,
  ContentObservation,
  Editable,
  HintShape,
  ImageObservation,
  ImageSource,
  LibraryObservation,
} from '../zhihu-commands.ts'
import { bodyText, CAPTION_HINT, HINT_ATTRIBUTES, showsFormats } from './zhihu-content.ts'
import { fieldCandidates, findEditor } from './zhihu-fields.ts'
import { draftKey, imageKeysOf, imagesOf } from './zhihu-images.ts'
import { imageLibraryState, onlyEnabled } from './zhihu-library-state.ts'

const HINT_PARENTS = ['FIGCAPTION', 'SPAN', 'DIV', 'P', 'LABEL'] as const
const EDITABLE_VALUES = ['true', 'false', 'plaintext-only'] as const

const bounded = (count: number) => Math.min(count, 999)
const countOf = (items: ArrayLike<unknown> = []) => bounded(items.length)
const lengthOf = (text: string) => Math.min(text.length, 2_097_152)

export function observeImages(): ImageObservation {
  const { titles, bodies } = fieldCandidates()
  const candidates = bodies.slice(0, 10).map((body) => {
    const images = all<HTMLImageElement>(body, CONTENT_IMAGES)
    return {
      imageElements: countOf(images),
      images: images.slice(0, 10).map((image) => ({
        loaded: isLoaded(image),
        hosted: draftKey(image) !== '',
        source: sourceKind(image),
      })),
    }
  })
  return { titleCandidates: countOf(titles), bodyCandidates: countOf(bodies), candidates }
}

export function observeLibrary(): LibraryObservation {
  const { library, status, upload, sameFile, uploaded, failed, insertButtons, retryControls } =
    imageLibraryState()
  const previews = library.root ? allVisible<HTMLImageElement>(library.root, 'img') : []
  return {
    status,
    uploadedKnown: uploaded !== undefined,
    uploaded: bounded(uploaded ?? 0),
    failedKnown: failed !== undefined,
    failed: bounded(failed ?? 0),
    previews: countOf(previews),
    loaded: countOf(previews.filter(isLoaded)),
    hosted: countOf(previews.filter(draftKey)),
    insertButtons: countOf(insertButtons),
    insertEnabled: onlyEnabled(insertButtons) !== undefined,
    retryButtons: countOf(retryControls),
    retryEnabled: onlyEnabled(retryControls) !== undefined,
    tracked: upload !== undefined,
    sameFile,
    selectionChanges: upload?.changes ?? 0,
    retries: upload?.retries ?? 0,
  }
}

export function observeContent(spec: ContentSpec): ContentObservation {
  const { titles, bodies } = fieldCandidates()
  const title = only(titles)
  return {
    titleCandidates: countOf(titles),
    bodyCandidates: countOf(bodies),
    titleMatches:
      title !== undefined && canonicalText(fieldText(title)) === canonicalText(spec.title),
    expectedTextLength: lengthOf(spec.text),
    candidates: bodies.slice(0, 10).map((body) => observeBody(body, spec)),
  }
}

function observeBody(body: HTMLElement, spec: ContentSpec): BodyObservation {
  const text = canonicalText(body.innerText)
  const semanticText = findEditor()?.body === body ? bodyText(body, spec.text) : text
  const images = imagesOf(body)
  const imageKeysMatch = pinnedImages(spec) && sameList(imageKeysOf(body), spec.imageKeys ?? [])
  const hints = textNodesOf(body).filter(({ data }) => canonicalText(data).includes(CAPTION_HINT))
  return {
    textMatches: text === spec.text,
    semanticTextMatches: semanticText === spec.text,
    formatsMatch: showsFormats(body, spec),
    imageKeysMatch,
    orderedImagesMatch: imageKeysMatch && images.every(({ loaded }) => loaded),
    actualTextLength: lengthOf(text),
    semanticTextLength: lengthOf(semanticText),
    expectedImages: countOf(spec.images),
    imageElements: countOf(images),
    loadedImages: countOf(images.filter(({ loaded }) => loaded)),
    hostedImages: countOf(images.filter(({ key }) => key)),
    hintOccurrences: bounded(text.split(CAPTION_HINT).length - 1),
    hintTextNodes: countOf(hints),
    hints: hints.slice(0, 3).map(hintShape),
  }
}

function hintShape({ data, parentElement: parent }: Text): HintShape {
  const caption = parent?.closest('figcaption')
  const figure = parent?.closest('figure')
  return {
    parentTag: parent ? (HINT_PARENTS.find((tag) => tag === parent.tagName) ?? 'OTHER') : 'NONE',
    exact: canonicalText(data) === CAPTION_HINT,
    visible: isVisible(parent),
    inFigcaption: Boolean(caption),
    inFigure: Boolean(figure),
    parentEditable: editableOf(parent),
    captionEditable: editableOf(caption),
    figureEditable: editableOf(figure),
    closestEditable: editableOf(parent?.closest('[contenteditable]')),
    parentHasHintAttribute: hasHintAttribute(parent),
    captionHasHintAttribute: hasHintAttribute(caption),
    parentAriaHidden: parent?.getAttribute('aria-hidden') === 'true',
    captionChildNodes: countOf(caption?.childNodes),
    figureImages: countOf(figure?.querySelectorAll('img')),
    figureCaptions: countOf(figure?.querySelectorAll('figcaption')),
  }
}

function editableOf(element: Element | null | undefined): Editable {
  if (!element?.hasAttribute('contenteditable')) return 'missing'
  return (
    EDITABLE_VALUES.find((value) => value === element.getAttribute('contenteditable')) ?? 'other'
  )
}

function hasHintAttribute(element: Element | null | undefined): boolean {
  return HINT_ATTRIBUTES.some((name) => canonicalText(element?.getAttribute(name)) === CAPTION_HINT)
}

function sourceKind(image: HTMLImageElement): ImageSource {
  const address = sourceOf(image)
  if (!address) return 'empty'
  if (draftKey(image)) return 'zhihu'
  if (address.startsWith('blob:')) return 'blob'
  return address.startsWith('data:') ? 'data' : 'other'
}
