/*
 * Turns a prepared note, its pinned image keys and a readback of the source editor into one
 * certificate: the title, the text and, for each image, its key and the text that comes before it.
 * The inputs arrive as unknown values and are checked in turn, and the first failed check ends the
 * work with a reason instead of a certificate. Markers in the HTML tell where the images stand;
 * the text around them is gathered and must come out equal to the prepared text. Finished
 * certificates are registered here, and other modules can ask whether a value is one of them.
 */
import { randomUUID } from 'node:crypto'
import { isWellFormedText } from '#bridge/shapes.ts'
import { findElements, parseHtml, tagSet } from '../../../../publishing/content/inert-html.ts'
import type { HtmlElement, HtmlNode } from '../../../../publishing/content/inert-html.ts'
import { normalizePublishingText } from '../../../../publishing/content/publishing-text.ts'
import { areDistinct, sameList } from '../../../kit/lists.ts'
import { isAssetKey } from '../../shared/asset-key.ts'
import { owned } from '../../shared/owned.ts'
import { plainList, plainRecord } from '../../shared/plain-data.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import { XHS_LAYOUT_LIMITS, type XiaohongshuSourceCertificate } from '../layout-contract.ts'
import { areOrderedPrefixes, isTitle } from './layout-model.ts'

const MAX_HTML = 2 * 1024 * 1024
const MAX_HTML_NODES = 30_000
const MAX_MARKER = 64
/**
 * The number after the underscore is the image's place in the list, counted from 0.
 */
const WHOLE_MARKER = /^VYR配图[0-9a-f]{32}_(\d+)$/u
/**
 * The parentheses make `split` keep the markers. There must be just this one group, since a second
 * would add pieces and upset the alternation of text and marker.
 */
const MARKER_IN_TEXT = /(VYR配图[0-9a-f]{32}_\d+)/u
/**
 * There is no `img` among them: images appear in the markup only as markers in the text.
 */
const TAGS = tagSet(
  'article div p h1 h2 h3 h4 h5 h6 strong b em i u s a ul ol li blockquote pre code br hr figure figcaption',
)
const READBACK_KEYS = [
  'ready',
  'longFormBound',
  'bindingValid',
  'sourceMatches',
  'matches',
  'imageKeys',
  'imageCount',
  'markers',
  'representations',
  'remoteDecoded',
] as const

/**
 * Later stages ask this registry whether they hold a certificate made here, so an object that
 * merely looks like one isn't enough.
 */
const certificates = owned<XiaohongshuSourceCertificate>()

type Certified =
  | { ready: true; certificate: XiaohongshuSourceCertificate }
  | { ready: false; reason: string }

/**
 * Fixes what the laid-out note must hold. Everything in it comes from the host: the readback of the
 * source editor only has to agree.
 */
export function createXiaohongshuLayoutCertificate(
  prepared: unknown,
  pinnedImageKeys: unknown,
  readback: unknown,
): Certified {
  try {
    const { title, text, html, images } = readPrepared(prepared)
    const imageList = plainList(images, XHS_LAYOUT_LIMITS.images)
    const keys = readKeys(pinnedImageKeys)
    must(imageList && keys?.length === imageList.length, 'source-keys-invalid')
    must(areDistinct(keys), 'source-keys-invalid')
    // `map` also passes the index, against which each marker's number is checked.
    const markers = imageList.map(readMarker)
    must(confirmsKeys(readback, keys), 'source-readback-unconfirmed')
    // Runs last because it needs the checked markers and text. It yields one prefix for each
    // marker, in the order of the keys.
    const prefixes = textsBeforeMarkers(parseCleanHtml(html), markers, text)
    const certificate = certificates.make({
      version: 1,
      bindingId: randomUUID(),
      title,
      text,
      images: keys.map((assetKey, index) => ({ assetKey, prefixText: prefixes[index] ?? '' })),
      cover: { author: '', summary: '', decorationKeys: [] },
    })
    return Object.freeze({ ready: true, certificate })
  } catch (error) {
    return Object.freeze({ ready: false, reason: reasonOf(error, 'source-input-invalid') })
  }
}

export function isOwnedCertificate(value: unknown): value is XiaohongshuSourceCertificate {
  return certificates.has(value)
}

function readPrepared(value: unknown) {
  const { title, text, html, images } =
    plainRecord(value, ['title', 'html', 'text', 'images'], ['plain', 'formats']) ?? {}
  must(isTitle(title) && isWellFormedText(text, XHS_LAYOUT_LIMITS.text), 'prepared-invalid')
  // The text must already be in normal form. The prefixes are normalized too, and they could not
  // be compared with a text in another form.
  must(text !== '' && text === normalizePublishingText(text), 'prepared-invalid')
  // Length and bytes are limited separately, because a Chinese character takes three bytes in
  // UTF-8.
  must(isWellFormedText(html, MAX_HTML) && Buffer.byteLength(html) <= MAX_HTML, 'prepared-invalid')
  return { title, text, html, images }
}

/**
 * A single bad key makes the whole list undefined. Duplicates pass here and are refused by the
 * caller.
 */
function readKeys(value: unknown): string[] | undefined {
  const keys = plainList(value, XHS_LAYOUT_LIMITS.images)
  return keys?.every((key) => isAssetKey(key)) ? keys : undefined
}

function readMarker(image: unknown, index: number): string {
  const { marker } = plainRecord(image, ['marker'], ['src', 'alt', 'mime', 'base64']) ?? {}
  must(isWellFormedText(marker, MAX_MARKER), 'prepared-markers-invalid')
  // The third image, at index 2, needs a marker that ends in _2. Without a match the number is
  // NaN, which equals no index.
  must(Number(WHOLE_MARKER.exec(marker)?.[1]) === index, 'prepared-markers-invalid')
  return marker
}

function confirmsKeys(value: unknown, keys: readonly string[]): boolean {
  const readback = plainRecord(value, READBACK_KEYS, ['previewExactCanonical'])
  const representations = plainList(readback?.representations, XHS_LAYOUT_LIMITS.images)
  if (!readback || representations?.length !== keys.length) return false
  const { ready, longFormBound, bindingValid, sourceMatches, previewExactCanonical } = readback
  // The keys must agree in order as well as in content, and the list of markers must be empty.
  // Without images `every` is true for the empty list, so `remoteDecoded` must then be true as
  // well.
  return (
    [ready, longFormBound, bindingValid, sourceMatches].every((flag) => flag === true) &&
    readback.matches === false &&
    (previewExactCanonical === undefined || typeof previewExactCanonical === 'boolean') &&
    readback.imageCount === keys.length &&
    sameList(readKeys(readback.imageKeys), keys) &&
    plainList(readback.markers, 0) !== undefined &&
    representations.every((kind) => kind === 'local-decoded' || kind === 'hosted-decoded') &&
    readback.remoteDecoded === representations.every((kind) => kind === 'hosted-decoded')
  )
}

/** Nothing is stripped or repaired: the markup passes as it is, or not at all. */
function parseCleanHtml(html: string): HtmlElement {
  const root = parseHtml(html)
  const elements = findElements(root)
  must(elements.length <= MAX_HTML_NODES && elements.every(isClean), 'prepared-html-invalid')
  return root
}

/**
 * The only attribute allowed is `href` on a link. A class, a style or an event handler on any
 * element refuses the whole markup.
 */
function isClean({ tag, attributes }: HtmlElement): boolean {
  const isLink = ([name, value]: [string, string]) =>
    tag === 'a' && name === 'href' && isWebAddress(value)
  return TAGS.has(tag) && [...attributes].every(isLink)
}

/**
 * Relative addresses can't be parsed without a base and are refused, as are other schemes and
 * addresses with a user name or password.
 */
function isWebAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, username, password } = new URL(address)
  return (protocol === 'http:' || protocol === 'https:') && !username && !password
}

/**
 * Walks the text in document order. For 甲, marker 0, 乙 it gathers 甲, records it as the first
 * prefix, then adds 乙 and compares 甲乙 with the prepared text. A marker that is split over two text
 * nodes isn't recognised, so the note is refused.
 */
function textsBeforeMarkers(root: HtmlElement, markers: string[], text: string): string[] {
  const prefixes: string[] = []
  let prose = ''
  for (const [count, nodeText] of textNodes(root).entries()) {
    must(count < MAX_HTML_NODES, 'prepared-html-invalid')
    for (const [index, piece] of nodeText.split(MARKER_IN_TEXT).entries()) {
      // Splitting on the captured marker puts text at even places and markers at odd ones. Two
      // adjacent markers have an empty piece between them, which keeps the alternation.
      if (index % 2 === 0) {
        prose += piece
      } else {
        // The number of prefixes so far is the index of the next marker due. One that is repeated
        // or out of order differs from it, and one too many is compared with undefined.
        must(piece === markers[prefixes.length], 'prepared-markers-invalid')
        // Normalizes all the text gathered so far, not piece by piece, because normalizing can act
        // across the border of two pieces.
        prefixes.push(normalizePublishingText(prose))
      }
    }
  }
  must(prefixes.length === markers.length, 'prepared-markers-invalid')
  must(normalizePublishingText(prose) === text, 'prepared-text-mismatch')
  // Composing may join two characters across a marker.
  must(areOrderedPrefixes(prefixes, text), 'prepared-prefix-invalid')
  return prefixes
}

/**
 * Gives the text in document order, depth first; nodes that are neither element nor text
 * contribute nothing.
 */
function textNodes(node: HtmlNode): string[] {
  if (node.kind === 'element') return node.children.flatMap(textNodes)
  return node.kind === 'text' ? [node.text] : []
}
