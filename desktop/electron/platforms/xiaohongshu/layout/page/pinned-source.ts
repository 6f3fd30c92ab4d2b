/** What the warm-up and the layout both require of the draft that the source editor has bound. */
import {
  findBindingStore,
  type BindingStore,
  type ReviewState,
} from '../../shared/page/source-slots.ts'
import { ownValue } from '../../shared/plain-data.ts'

export const LAYOUT_ROOT = '.edit-page.edit-page-new'

/** Answers a test of whether these members still hold the very values that they hold now. */
export function pin<Holder>(holder: Holder, keys: readonly (keyof Holder)[]): () => boolean {
  const values = keys.map((key) => holder[key])
  return () => keys.every((key, index) => holder[key] === values[index])
}

export function pinDocument(): () => boolean {
  const hasItsElements = pin(document, ['documentElement', 'body'])
  const hasItsAddress = pin(location, ['href'])
  return () => hasItsElements() && hasItsAddress()
}

/** The store and the number of its entries, but not the entries themselves. */
export function pinStore(store: BindingStore): () => boolean {
  const { length } = store.entries
  const hasItsMembers = pin(store, [
    'body',
    'title',
    'entries',
    'titleValue',
    'sourceText',
    'expectedText',
    'markerList',
    'rootId',
    'viewId',
  ])
  return () => findBindingStore() === store && hasItsMembers() && store.entries.length === length
}

/** No publish click has passed, and none can. A pack may have installed the guard: silence is no "no". */
export function isGuardClosed({ expected, submitted, formPermit }: ReviewState): boolean {
  return ownValue(expected, 'allowConfirm') === false && !submitted && !formPermit
}

/** It has loaded the one address that it declares. */
export function showsItsSource(image: HTMLImageElement): boolean {
  const isDecoded = image.complete && image.naturalWidth > 0 && image.naturalHeight > 0
  return isDecoded && !image.getAttribute('srcset') && image.currentSrc === image.src
}
