/*
 * Ties a layout to the draft that the source editor shows now, and returns the means to ask later
 * whether that draft still holds. bindSource copies the entries, addresses, nonce and texts first,
 * and its closures compare the live page with those copies. checkIntegrity looks at the document,
 * the guard and the store and refuses with a reason, while isCurrent looks at the visible draft
 * and merely answers. So the first can still pass after the layout has replaced the editor.
 */
import { fieldText } from '../../../../../page/editing.ts'
import { all } from '../../../../../page/elements.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { areDistinct } from '../../../../kit/lists.ts'
import { CONTENT_IMAGES } from '../../../../kit/page/images.ts'
import { assetKey, isAssetKey } from '../../../shared/asset-key.ts'
import { EDITOR_BODY } from '../../../shared/page/editor-selectors.ts'
import { shown } from '../../../shared/page/shown.ts'
import { findBindingStore, findReviewState } from '../../../shared/page/source-slots.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import { must } from '../../../shared/refused.ts'
import { XHS_LAYOUT_LIMITS } from '../../layout-contract.ts'
import {
  isGuardClosed,
  LAYOUT_ROOT,
  pin,
  pinDocument,
  pinStore,
  showsItsSource,
} from '../pinned-source.ts'

/** The draft that the layout starts from. */
export interface LayoutSource {
  /** Title and body of the source editor, which must be gone once the layout shows. */
  fields: readonly Element[]
  /** Refuses when the document, the guard or the store is no longer as it was bound. */
  checkIntegrity: () => void
  /** Whether the editor still shows exactly that draft, and no layout. */
  isCurrent: () => boolean
}

export function bindSource(title: string): LayoutSource {
  const store = findBindingStore()
  const review = findReviewState()
  must(store && review?.expected.nonce, 'source-unconfirmed')
  const { body, expectedText } = store
  const { nonce } = review.expected
  // A copy of the list, so that an entry swapped later in the store's own array is noticed.
  const entries = [...store.entries]
  const sources = entries.map(({ img }) => img.src)
  const keys = entries.map(({ key }) => key)

  // Holds the nonce read at binding against the live one, so a review object reused for another
  // request fails although it is the same object.
  const guardIsClosed = () =>
    findReviewState() === review &&
    review.expected.nonce === nonce &&
    review.expected.title === title &&
    isGuardClosed(review)

  // Order counts: image n must be entry n, with the same text before it. Its address may differ
  // from the one at binding only if it still yields the same asset key.
  const showsImages = (images: Element[]) =>
    images.length === entries.length &&
    entries.every(
      ({ img, block, key, prefix }, index) =>
        images[index] === img &&
        body.contains(block) &&
        block.contains(img) &&
        shown(img) &&
        showsItsSource(img) &&
        (img.src === sources[index] || assetKey(img.src) === key) &&
        textBefore(body, img) === prefix,
    )

  const showsDraft = () =>
    !store.failed &&
    shown(body) &&
    shown(store.title) &&
    fieldText(store.title) === title &&
    body.textContent === expectedText &&
    showsImages(all(body, CONTENT_IMAGES))

  const isBound =
    body.matches(EDITOR_BODY) &&
    store.titleValue === title &&
    store.sourceText === canonicalText(expectedText) &&
    review.title === store.title &&
    review.body === body &&
    keys.length <= XHS_LAYOUT_LIMITS.images &&
    keys.every((key) => isAssetKey(key)) &&
    areDistinct(keys)
  must(isBound && guardIsClosed() && showsDraft(), 'source-unconfirmed')
  must(!document.querySelector(LAYOUT_ROOT), 'layout-already-present')

  const isSameDocument = pinDocument()
  // pinStore watches the array and its length only; the other tests catch an entry replaced or
  // altered while the length stays the same.
  const storeTests = [
    pinStore(store),
    () => entries.every((entry, index) => store.entries[index] === entry),
    ...entries.map((entry) => pin(entry, ['img', 'block', 'key', 'prefix'])),
  ]
  return {
    fields: [store.title, body],
    checkIntegrity() {
      must(isSameDocument(), 'document-changed')
      must(guardIsClosed(), 'guard-changed')
      must(
        storeTests.every((holds) => holds()),
        'source-binding-changed',
      )
    },
    isCurrent: () => showsDraft() && !document.querySelector(LAYOUT_ROOT),
  }
}
