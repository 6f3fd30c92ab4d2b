import { all } from '../../../../../page/elements.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { sameList } from '../../../../kit/lists.ts'
import { CONTENT_IMAGES } from '../../../../kit/page/images.ts'
import { findBindingStore } from '../../../shared/page/source-slots.ts'
import {
  REPRESENTATION_PENDING,
  type SourceCommands,
  type SourceReadback,
} from '../../source-commands.ts'
import { markersLeft } from '../editor-draft.ts'
import { expectedImageKeys } from '../editor-fields.ts'
import { boundKeys, failStore, isStoreOf, verifyStore } from './binding-store.ts'

const NOT_READY = { ready: false, sourceMatches: false, matches: false } as const

/** The whole bound draft, as page and model show it now. */
export function readSource(input: SourceCommands['source-check']['input']): SourceReadback {
  const store = findBindingStore()
  if (!store) return { ...NOT_READY, longFormBound: false }
  const refuse = (reason: string) => ({ ...NOT_READY, longFormBound: true, reason })
  if (!isStoreOf(store, input)) return refuse(failStore(store, 'source-mismatch'))

  const { body, entries } = store
  const finding = verifyStore(store, input.pageModel)
  if (finding && finding !== REPRESENTATION_PENDING) return refuse(finding)
  const rows = input.pageModel?.images ?? []
  if (all(body, CONTENT_IMAGES).length !== entries.length || rows.length !== entries.length) {
    return refuse(failStore(store, 'image-count-changed'))
  }
  if (finding) return refuse(finding)

  const imageKeys = boundKeys(store)
  const pinned = expectedImageKeys({ ...input, images: input.images.slice(0, entries.length) })
  const bindingValid = sameList(imageKeys, pinned)
  const markers = markersLeft(body, input)
  const representations = entries.map(({ representation }) => representation)
  const exact = rows.map(({ previewExactCanonical }) => previewExactCanonical)
  return {
    ready: true,
    longFormBound: true,
    bindingValid,
    sourceMatches:
      bindingValid &&
      imageKeys.length === input.images.length &&
      markers.length === 0 &&
      canonicalText(body.innerText) === input.text,
    matches: false,
    imageKeys,
    imageCount: imageKeys.length,
    markers,
    representations,
    remoteDecoded: representations.every((shown) => shown === 'hosted-decoded'),
    ...(!exact.includes(undefined) && { previewExactCanonical: exact.every(Boolean) }),
  }
}
