/*
 * Checks on a note's public page that its address, title, caption and gallery agree with the
 * submission. The address comes first, then the single note root, its texts and its images. Before
 * a match is answered, the page is examined a second time to make sure that it held still. Failed
 * checks are thrown and turned into a reason at the entry point, together with the image counts.
 */
import { isWellFormedText } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../../core/outside-address.ts'
import { all, only } from '../../../../page/elements.ts'
import {
  comparableText,
  isCaption,
  isNoteId,
  isTitle,
  MAX_CAPTION_LENGTH,
  MAX_TITLE_LENGTH,
  readPostedIds,
} from '../../shared/note-identity.ts'
import { shown } from '../../shared/page/shown.ts'
import { plainRecord } from '../../shared/plain-data.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import { NOTE_ORIGIN, NOTE_PATH } from '../../xiaohongshu-addresses.ts'
import type { GalleryCounts, PublicNoteAnswer } from '../receipt-commands.ts'
import { MAX_ELEMENTS, pinPage, SHOWN } from './note-manager.ts'
import { requireGallery } from './public-gallery.ts'
import { captionBody, fieldText } from './public-texts.ts'

const ROOT = '.note-container,#noteContainer'
const MAX_ADDRESS_LENGTH = 16_384

/** Compares a note's public page with what was submitted. */
export default function xiaohongshuLongformReceiptCommand(
  command: string,
  input: unknown,
): PublicNoteAnswer {
  // Created before the try and handed down to the gallery check, so a failed answer includes the
  // counts as well.
  const counts: GalleryCounts = { imageCount: 0, decodedCount: 0 }
  try {
    must(command === 'longform-public', 'unsupported-command')
    const url = requireNote(input, counts)
    return { version: 1, ready: true, matches: true, reason: 'public-note-matched', ...counts, url }
  } catch (error) {
    const reason = reasonOf(error, 'public-dom-unavailable')
    return { version: 1, ready: false, matches: false, reason, ...counts }
  }
}

/** Answers the note's canonical address. */
function requireNote(input: unknown, counts: GalleryCounts): string {
  const expected = plainRecord(input, ['noteId', 'title', 'caption', 'postedIds'])
  const { noteId, title, caption } = expected ?? {}
  const postedIds = readPostedIds(expected?.postedIds)
  must(isNoteId(noteId) && isTitle(title) && isCaption(caption) && postedIds, 'expected-invalid')
  // The address is settled before any element is read, so a wrong page is reported as such and not
  // as a text mismatch.
  const address = publicAddress(location.href)
  must(address, 'unsupported-url')
  must(address.noteId === noteId, 'note-id-mismatch')

  const root = requireRoot(noteId)
  // Pinned before the first reading; the function it returns is asked again at the end.
  const isSamePage = pinPage(root, ROOT)
  const content = only(all(root, '.note-content'))
  must(content, 'content-ambiguous')
  must(shown(content, SHOWN), 'note-hidden')
  const titleField = only(all(content, '#detail-title,.title,h1'))
  must(titleField, 'title-ambiguous')
  const captionField = only(all(content, '#detail-desc,.desc'))
  must(captionField, 'caption-ambiguous')
  // Both readers are kept as functions because each field is read twice, and both readings must go
  // through the same conversion.
  const readTitle = () => fieldText(titleField, MAX_TITLE_LENGTH)
  const readCaption = () => fieldText(captionField, MAX_CAPTION_LENGTH, { mayBeEmpty: true })
  const [shownTitle, shownCaption] = [readTitle(), readCaption()]
  must(shownTitle === comparableText(title), 'title-mismatch')
  // Both sides pass through captionBody, so the shown and the submitted caption are compared in
  // the same form.
  must(captionBody(shownCaption) === captionBody(caption), 'caption-mismatch')

  const isSameGallery = requireGallery(root, postedIds, counts)
  // The root, the content, the gallery and then both texts are looked at again. Without this,
  // parts read from different states of the page could add up to a match.
  must(isSamePage() && content.isConnected && isSameGallery(), 'document-changed')
  must(readTitle() === shownTitle && readCaption() === shownCaption, 'document-changed')
  return address.canonical
}

/** Wherever the page names its note, it must be the one of its address. */
function requireRoot(noteId: string): HTMLElement {
  // The second element is taken only to notice that the page has more than one note root.
  const [root, another] = all(document, ROOT)
  must(root, 'note-missing')
  must(!another, 'note-ambiguous')
  must(shown(root, SHOWN), 'note-hidden')
  must(all(root, '*').length <= MAX_ELEMENTS, 'note-limit')
  const addresses = [
    ...all(document, 'link[rel="canonical"]').map((link) => link.getAttribute('href')),
    ...all(document, 'meta[property="og:url"]').map((meta) => meta.getAttribute('content')),
  ]
  // An absent data attribute adds nothing, but a canonical link or og:url without a usable note
  // address adds a value that can't equal the note id. Relative addresses are resolved against the
  // page first.
  const declared = [
    ...['data-note-id', 'data-noteid'].flatMap((name) => root.getAttribute(name) ?? []),
    ...addresses.map(
      (address) => address && publicAddress(URL.parse(address, location.href)?.href)?.noteId,
    ),
  ]
  // A page that declares no id passes, since every holds for an empty list. One differing
  // declaration among several is enough to refuse.
  must(
    declared.every((id) => id === noteId),
    'note-id-ambiguous',
  )
  return root
}

function publicAddress(address: unknown): { noteId: string; canonical: string } | undefined {
  const url = isWellFormedText(address, MAX_ADDRESS_LENGTH)
    ? parseSecureAddress(address)
    : undefined
  const noteId = url?.pathname.match(NOTE_PATH)?.[1]
  // The origin must be equal as a whole, so a matching path on another host or port gives
  // undefined.
  if (url?.origin !== NOTE_ORIGIN || !noteId) return undefined
  // Query and fragment are left out and one trailing slash is removed, so variants of a link that
  // differ only in these give the same canonical address.
  return { noteId, canonical: url.origin + url.pathname.replace(/\/$/u, '') }
}
