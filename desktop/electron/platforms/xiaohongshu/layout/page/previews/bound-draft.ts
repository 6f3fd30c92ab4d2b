/*
 * Binds a preview request to the draft in the source editor and refuses as soon as the two part.
 * bindDraft compares store and guard with the request and builds one closure per image key, but
 * the images on the page are first compared in recheck, so that has to run right after binding
 * too. The closures keep state: a passing recheck may record that an image has reached its hosted
 * address, which narrows what later calls accept.
 */
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { fieldText } from '../../../../../page/editing.ts'
import { all, only } from '../../../../../page/elements.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { CONTENT_IMAGES } from '../../../../kit/page/images.ts'
import { assetKey, isLocalUuidSource } from '../../../shared/asset-key.ts'
import { EDITOR_BODY, IMAGE_BLOCK } from '../../../shared/page/editor-selectors.ts'
import { shown } from '../../../shared/page/shown.ts'
import {
  findBindingStore,
  findReviewState,
  type BindingEntry,
  type BindingStore,
  type ReviewState,
} from '../../../shared/page/source-slots.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import { ownValue, plainList } from '../../../shared/plain-data.ts'
import { must } from '../../../shared/refused.ts'
import { MAX_NATURAL_SIZE, XHS_LAYOUT_LIMITS as LIMITS } from '../../layout-contract.ts'
import type { PreviewRequest } from '../../preview-contract.ts'
import {
  isGuardClosed,
  LAYOUT_ROOT,
  pin,
  pinDocument,
  pinStore,
  showsItsSource,
} from '../pinned-source.ts'

const MAX_NODES = 20_000
/**
 * Elements that may not stand in the prose around the image blocks; those inside a bound block are
 * left out of this test.
 */
const FOREIGN = 'script,style,iframe,object,embed,input,textarea,button,[contenteditable="false"]'

export interface BoundDraft {
  rootId: number
  viewId: number
  /** Refuses unless the draft is still exactly the one that was bound. */
  recheck(): void
}

export function bindDraft(request: PreviewRequest): BoundDraft {
  const store = findBindingStore()
  const review = findReviewState()
  must(store && review?.expected && holdsRequest(store, request), 'source-unconfirmed')
  // Building the guard test checks nothing but the nonce, hence the call on the next line. The
  // same mismatch refuses as source-unconfirmed here and as guard-changed in recheck.
  const guardIsIntact = pinGuard(review, store, request)
  must(guardIsIntact(), 'source-unconfirmed')
  const { body, title, expectedText, rootId, viewId } = store
  const isSameDocument = pinDocument()
  const isSameStore = pinStore(store)
  const imageTests = request.imageKeys.map((key, index) => pinImage(store, index, key))

  function recheck(): void {
    must(isSameDocument(), 'document-changed')
    must(guardIsIntact(), 'guard-changed')
    // The failed member is not among those that pinStore watches, so it is asked for separately.
    must(isSameStore() && !store?.failed, 'source-binding-changed')
    const isTheEditor = only(all(document, EDITOR_BODY)) === body
    must(isTheEditor && shown(body) && shown(title), 'source-editor-changed')
    must(!document.querySelector(LAYOUT_ROOT), 'layout-already-present')
    const hasItsTexts = fieldText(title) === request.title && body.textContent === expectedText
    must(hasItsTexts, 'source-text-changed')

    const elements = all(body, '*')
    const images = all(body, CONTENT_IMAGES)
    const hasItsImages =
      elements.length <= MAX_NODES &&
      images.length === imageTests.length &&
      imageTests.every((isUnchanged, index) => isUnchanged(images[index]))
    must(hasItsImages, 'source-images-changed')
    const blocks = store?.entries.map(({ block }) => block) ?? []
    // A block contains itself, so this drops both the blocks and their content. With one plain
    // paragraph and one block holding an img, only the paragraph remains to be checked.
    const prose = elements.filter((element) => !blocks.some((block) => block.contains(element)))
    const isPlain = (element: Element) =>
      shown(element, { box: false }) && !element.matches(FOREIGN)
    must(prose.every(isPlain), 'source-structure-changed')
  }
  return { rootId, viewId, recheck }
}

/**
 * The request's text is in canonical form, while expectedText is as the editor holds it; so the
 * page is compared with expectedText directly, and the request only after canonicalText. Equal
 * counts here let pinImage pair keys and entries by index.
 */
function holdsRequest(store: BindingStore, { title, text, imageKeys }: PreviewRequest): boolean {
  const { body, expectedText } = store
  return (
    !store.failed &&
    body.matches(EDITOR_BODY) &&
    shown(body) &&
    shown(store.title) &&
    store.titleValue === title &&
    fieldText(store.title) === title &&
    isWellFormedText(expectedText, LIMITS.text) &&
    expectedText === body.textContent &&
    store.sourceText === text &&
    canonicalText(expectedText) === text &&
    plainList(store.entries, LIMITS.images)?.length === imageKeys.length &&
    isWellFormedText(store.markerList, 2000) &&
    isWhole(store.rootId, 1) &&
    isWhole(store.viewId, 1)
  )
}

/** The source editor's guard must stay closed, and about this draft. */
function pinGuard(
  review: ReviewState,
  store: BindingStore,
  request: PreviewRequest,
): () => boolean {
  const { expected } = review
  const { title, body } = store
  const hasItsTerms = pin(expected, ['nonce', 'singleUse', 'declareAI'])
  must(expected.nonce && isWellFormedText(expected.nonce, 128), 'source-unconfirmed')
  // The review and its expected member must both be the same objects as at binding, and consumed
  // must be present as false: a missing member refuses too.
  return () =>
    findReviewState() === review &&
    review.expected === expected &&
    hasItsTerms() &&
    expected.title === request.title &&
    expected.text === request.text &&
    review.title === title &&
    review.body === body &&
    isGuardClosed(review) &&
    ownValue(review, 'consumed') === false
}

/** Answers a test of whether the body's image at this index is still the bound one, in its place. */
function pinImage(store: BindingStore, index: number, key: string): (image?: Element) => boolean {
  const entry = store.entries[index]
  must(entry?.key === key && isWellFormedText(entry.prefix, LIMITS.text), 'source-unconfirmed')
  must(isLocalUuidSource(entry.blob) && isWhole(entry.position, 0), 'source-unconfirmed')
  const { img, block, prefix } = entry
  const hasItsMembers = pin(entry, ['img', 'block', 'key', 'prefix', 'blob', 'position', 'attempt'])
  const parent = block.parentNode
  // Counts text and comment nodes as well: a block after two nodes has place 2, and a node put in
  // before it breaks the test. Without a parent the place is -1, and the test cannot hold.
  const place = [...(parent?.childNodes ?? [])].indexOf(block)
  const movesOnlyForward = followRepresentation(entry)
  // The stateful movesOnlyForward stands last, so a check that fails on anything else records no
  // progress.
  return (image) =>
    store.entries[index] === entry &&
    hasItsMembers() &&
    image === img &&
    shown(img) &&
    shown(block) &&
    store.body.contains(block) &&
    parent?.childNodes[place] === block &&
    img.closest(IMAGE_BLOCK) === block &&
    all(block, 'img').length === 1 &&
    textBefore(store.body, img, { maxNodes: MAX_NODES, maxText: LIMITS.text }) === prefix &&
    showsItsSource(img) &&
    Math.max(img.naturalWidth, img.naturalHeight) <= MAX_NATURAL_SIZE &&
    movesOnlyForward()
}

/** An image may go from its local preview to the hosted address once, and never back. */
function followRepresentation(entry: BindingEntry): () => boolean {
  const { img, blob, key } = entry
  let hasShownHosted = false
  let hostedSource: string | undefined
  // The element may show the hosted address while the entry still says local-decoded; the reverse
  // fails. Once the hosted address was seen, a return to the blob fails, and once the entry said
  // hosted-decoded, its source may not change at all.
  return () => {
    const { representation, source } = entry
    const showsHosted = assetKey(img.src, 'preview') === key
    const isLocal = representation === 'local-decoded' && source === blob
    const isHosted = representation === 'hosted-decoded' && source === img.src && showsHosted
    if (!isLocal && !isHosted) return false
    if (!showsHosted && (img.src !== blob || hasShownHosted)) return false
    if (hostedSource !== undefined && (!isHosted || source !== hostedSource)) return false
    hasShownHosted ||= showsHosted
    if (isHosted) hostedSource = source
    return true
  }
}
