/** Compares a layout with its source by value, so copies of both will do. */
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { normalizePublishingText } from '../../../../publishing/content/publishing-text.ts'
import { assetKey, isAssetKey } from '../../shared/asset-key.ts'
import { plainList, plainRecord } from '../../shared/plain-data.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import {
  XHS_LAYOUT_LIMITS as LIMITS,
  type PlacedImage,
  type XiaohongshuSourceCertificate,
} from '../layout-contract.ts'

const BINDING_NAME = /^[\w.:-]{1,128}$/u
const COVER_KEYS = ['index', 'kind', 'title', 'author', 'summary', 'decorations'] as const
const IMAGE_KEYS = ['kind', 'assetKey', 'src', 'currentSrc', 'decoded', 'srcset'] as const

export type LayoutValidation =
  | { matches: false; reason: string }
  | {
      matches: true
      reason: 'matched'
      cardCount: number
      bodyCardCount: number
      imageCount: number
      textLength: number
    }

/** With its text and prefixes in the form for comparing. */
type Source = Omit<XiaohongshuSourceCertificate, 'version'>
type Card = Partial<Record<(typeof COVER_KEYS)[number] | 'items', unknown>>

export function validateXiaohongshuLayout(source: unknown, layout: unknown): LayoutValidation {
  try {
    const expected = readSource(source)
    const [cover, ...bodies] = readCards(layout, expected.bindingId)
    compareCover(cover ?? {}, expected)
    const { text, images } = readBody(bodies)
    must(bodies.length > 0, 'layout-incomplete')
    must(text === expected.text, 'text-mismatch')
    must(images.length === expected.images.length, 'image-count-mismatch')
    for (const [index, image] of expected.images.entries()) {
      must(images[index]?.assetKey === image.assetKey, 'image-key-mismatch')
      must(images[index].prefixText === image.prefixText, 'image-prefix-mismatch')
    }
    return {
      matches: true,
      reason: 'matched',
      cardCount: bodies.length + 1,
      bodyCardCount: bodies.length,
      imageCount: images.length,
      textLength: text.length,
    }
  } catch (error) {
    return { matches: false, reason: reasonOf(error, 'invalid-input') }
  }
}

export function isTitle(value: unknown): value is string {
  if (!isWellFormedText(value, LIMITS.title)) return false
  return value === value.trim() && normalizePublishingText(value) !== ''
}

export function areOrderedPrefixes(prefixes: readonly string[], text: string): boolean {
  return prefixes.every(
    (prefix, index) => text.startsWith(prefix) && prefix.startsWith(prefixes[index - 1] ?? ''),
  )
}

/** The cover at index 0 and a body card anywhere else, with members that are still to be checked. */
export function cardAt(value: unknown, index: number): Card | undefined {
  const isCover = index === 0
  const card = plainRecord<keyof Card>(value, isCover ? COVER_KEYS : ['index', 'kind', 'items'])
  return card?.index === index && card.kind === (isCover ? 'cover' : 'body') ? card : undefined
}

/** Undefined for an item that is no text item. */
export function textItem(value: unknown): { text?: unknown } | undefined {
  const item = plainRecord(value, ['kind', 'text'])
  return item?.kind === 'text' ? item : undefined
}

/** An image is known only by the one address that it declares and shows. Empty when there is none. */
export function provenKey(image: {
  src?: unknown
  currentSrc?: unknown
  srcset?: unknown
}): string {
  const { src, currentSrc, srcset } = image
  const isDirect = srcset === false && src === currentSrc && isWellFormedText(src, LIMITS.imageUrl)
  return isDirect ? assetKey(src, 'representation') : ''
}

function readSource(value: unknown): Source {
  const source = plainRecord(value, ['version', 'bindingId', 'title', 'text', 'images'], ['cover'])
  must(source?.version === 1, 'source-invalid')
  const { bindingId, title } = source
  const rows = plainList(source.images, LIMITS.images)
  must(isBindingName(bindingId) && isTitle(title) && rows, 'source-invalid')
  must(isWellFormedText(source.text, LIMITS.text), 'source-invalid')
  const text = normalizePublishingText(source.text)
  const images = rows.map(readSourceImage)
  const prefixes = images.map(({ prefixText }) => prefixText)
  must((text !== '' || images.length > 0) && areOrderedPrefixes(prefixes, text), 'source-invalid')
  return { bindingId, title, text, images, cover: readSourceCover(source.cover) }
}

function readSourceImage(value: unknown): PlacedImage {
  const image = plainRecord(value, ['assetKey', 'prefixText']) ?? {}
  must(
    isAssetKey(image.assetKey) && isWellFormedText(image.prefixText, LIMITS.text),
    'source-invalid',
  )
  return { assetKey: image.assetKey, prefixText: normalizePublishingText(image.prefixText) }
}

function readSourceCover(value: unknown): Source['cover'] {
  if (value === undefined) return { author: '', summary: '', decorationKeys: [] }
  const cover = plainRecord(value, ['author', 'summary', 'decorationKeys']) ?? {}
  const { author, summary } = cover
  const decorationKeys = plainList(cover.decorationKeys, LIMITS.images)
  must(isCoverText(author) && isCoverText(summary), 'source-invalid')
  must(decorationKeys && decorationKeys.every((key) => isAssetKey(key)), 'source-invalid')
  return { author, summary, decorationKeys }
}

function readCards(value: unknown, bindingId: string): Card[] {
  const layout = plainRecord(value, ['version', 'bindingId', 'complete', 'totalCards', 'cards'])
  must(layout?.version === 1 && isBindingName(layout.bindingId), 'layout-invalid')
  const { complete, totalCards } = layout
  must(typeof complete === 'boolean' && isWhole(totalCards, 1, LIMITS.cards), 'layout-invalid')
  must(layout.bindingId === bindingId, 'binding-mismatch')
  const cards = plainList(layout.cards, LIMITS.cards)
  must(complete && cards?.length === totalCards, 'layout-incomplete')
  return cards.map((given, index) => {
    const card = cardAt(given, index)
    must(card, 'card-order-unconfirmed')
    return card
  })
}

function compareCover({ title, author, summary, decorations }: Card, source: Source): void {
  must(isWellFormedText(title, LIMITS.title), 'layout-invalid')
  must(isCoverText(author) && isCoverText(summary), 'layout-invalid')
  // Unlike in the body, white space counts on the cover.
  const same = (one: string, other: string) => one.normalize('NFC') === other.normalize('NFC')
  must(same(title, source.title), 'title-mismatch')
  must(same(author, source.cover.author) && same(summary, source.cover.summary), 'cover-mismatch')
  const { decorationKeys } = source.cover
  const rows = plainList(decorations, LIMITS.images)
  must(rows?.length === decorationKeys.length, 'cover-mismatch')
  for (const [index, row] of rows.entries()) {
    must(keyOfRow(row) === decorationKeys[index], 'cover-mismatch')
  }
}

/** Across card boundaries: the platform may move paragraphs between cards as it likes. */
function readBody(cards: Card[]): { text: string; images: PlacedImage[] } {
  const images: PlacedImage[] = []
  let text = ''
  let itemCount = 0
  for (const card of cards) {
    const items = plainList(card.items, LIMITS.items)
    must(items, 'layout-invalid')
    itemCount += items.length
    must(itemCount <= LIMITS.items, 'layout-limit-exceeded')
    for (const item of items) {
      const written = textItem(item)
      if (written) {
        must(isWellFormedText(written.text, LIMITS.text), 'layout-invalid')
        text += written.text
      } else {
        images.push({ assetKey: keyOfRow(item), prefixText: normalizePublishingText(text) })
      }
      must(text.length <= LIMITS.text && images.length <= LIMITS.images, 'layout-limit-exceeded')
    }
  }
  return { text: normalizePublishingText(text), images }
}

function keyOfRow(value: unknown): string {
  const row = plainRecord(value, IMAGE_KEYS)
  must(row?.kind === 'image', 'layout-invalid')
  must(typeof row.decoded === 'boolean' && typeof row.srcset === 'boolean', 'layout-invalid')
  must(isAssetKey(row.assetKey) && provenKey(row) === row.assetKey, 'image-identity-unproven')
  must(row.decoded, 'image-not-decoded')
  return row.assetKey
}

function isBindingName(value: unknown): value is string {
  return typeof value === 'string' && BINDING_NAME.test(value)
}

function isCoverText(value: unknown): value is string {
  return isWellFormedText(value, LIMITS.metadata)
}
