/** From what the layout page answered to evidence that the later stages accept. */
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { owned } from '../../shared/owned.ts'
import { plainList, plainRecord } from '../../shared/plain-data.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import {
  MAX_NATURAL_SIZE,
  XHS_LAYOUT_LIMITS as LIMITS,
  type BodyCard,
  type CoverCard,
  type ImageRow,
  type TextItem,
  type XiaohongshuLayoutEvidence,
  type XiaohongshuLayoutModel,
} from '../layout-contract.ts'
import { isOwnedCertificate } from './layout-certificate.ts'
import {
  cardAt,
  provenKey,
  textItem,
  validateXiaohongshuLayout,
  type LayoutValidation,
} from './layout-model.ts'

/**
 * Limits the reason in a refusal from the page. A longer one makes the answer count as malformed.
 */
const MAX_REASON = 80
const INVALID = 'layout-dto-invalid'
const IMAGE_KEYS = [
  'kind',
  'src',
  'currentSrc',
  'complete',
  'naturalWidth',
  'naturalHeight',
  'srcset',
] as const

/**
 * Holds only evidence whose layout has matched its certificate, since `make` is called after that
 * check.
 */
const captured = owned<XiaohongshuLayoutEvidence>()

/** What all body cards so far have used of the limits. */
type Totals = Record<'items' | 'text' | 'images', number>

/**
 * Gives the verdict alone and registers nothing, so it can be asked without producing evidence.
 */
export function validateXiaohongshuLayoutReadback(
  certificate: unknown,
  readback: unknown,
): LayoutValidation {
  return mapXiaohongshuLayoutReadback(certificate, readback).validation
}

export function captureVerifiedXiaohongshuLayoutEvidence(
  certificate: unknown,
  readback: unknown,
): { ready: true; evidence: XiaohongshuLayoutEvidence } | { ready: false; reason: string } {
  const { validation, mapped } = mapXiaohongshuLayoutReadback(certificate, readback)
  // A layout can be well formed and still not match. `mapped` is then present, so the verdict has
  // to be tested as well.
  return Object.freeze(
    validation.matches && mapped
      ? { ready: true, evidence: captured.make(mapped) }
      : { ready: false, reason: validation.reason },
  )
}

export function isOwnedXiaohongshuLayoutEvidence(
  value: unknown,
): value is XiaohongshuLayoutEvidence {
  return captured.has(value)
}

/**
 * Failures while reading the answer become a verdict with a reason, so both callers handle them
 * like a mismatch.
 */
function mapXiaohongshuLayoutReadback(
  source: unknown,
  readback: unknown,
): { validation: LayoutValidation; mapped?: XiaohongshuLayoutEvidence } {
  try {
    // Comes first because the model takes its binding id from the certificate, never from the
    // page's answer.
    must(isOwnedCertificate(source), 'source-certificate-unowned')
    const layout = toModel(readback, source.bindingId)
    return { validation: validateXiaohongshuLayout(source, layout), mapped: { source, layout } }
  } catch (error) {
    return { validation: { matches: false, reason: reasonOf(error, 'layout-input-invalid') } }
  }
}

function toModel(value: unknown, bindingId: string): XiaohongshuLayoutModel {
  // A well-formed refusal holds exactly these two fields and ends as 'layout-unavailable'; the
  // page's own reason isn't passed on. A malformed one falls through to the next check and is
  // refused as invalid.
  const refusal = plainRecord(value, ['ready', 'reason'])
  must(
    refusal?.ready !== false || !isWellFormedText(refusal.reason, MAX_REASON),
    'layout-unavailable',
  )

  const readback = plainRecord(value, ['ready', 'version', 'complete', 'totalCards', 'cards'])
  must(readback?.ready === true && readback.version === 1, INVALID)
  const { complete, totalCards } = readback
  must(typeof complete === 'boolean' && isWhole(totalCards, 2, LIMITS.cards), INVALID)
  const cards = plainList(readback.cards, LIMITS.cards)
  // An answer that calls itself incomplete gets the same reason as one whose cards don't add up to
  // its total.
  must(complete && cards?.length === totalCards, 'layout-incomplete')

  const totals = { items: 0, text: 0, images: 0 }
  const cover = toCover(cards[0])
  // `map` goes through the cards in order, and `totals` carries over from one to the next, so the
  // limits hold for all bodies together. `before` 0 is the card at index 1.
  const bodies = cards.slice(1).map((card, before) => toBodyCard(card, before + 1, totals))
  return { version: 1, bindingId, complete, totalCards, cards: [cover, ...bodies] }
}

function toCover(value: unknown): CoverCard<ImageRow> {
  const cover = cardAt(value, 0)
  must(cover, INVALID)
  const { title, author, summary, decorations } = cover
  // An empty list is truthy, so decorations pass only as a list without entries. Author and
  // summary must be empty strings; if they are absent, the cover is refused.
  const isBare = author === '' && summary === '' && plainList(decorations, 0)
  must(isBare && isWellFormedText(title, LIMITS.title), 'cover-unconfirmed')
  return { index: 0, kind: 'cover', title, author: '', summary: '', decorations: [] }
}

function toBodyCard(value: unknown, index: number, totals: Totals): BodyCard<ImageRow> {
  const items = plainList(cardAt(value, index)?.items, LIMITS.items)
  must(items, INVALID)
  // Each card's list is limited when it is read, but two cards could together exceed the limit,
  // hence the running sum.
  totals.items += items.length
  must(totals.items <= LIMITS.items, INVALID)
  return { index, kind: 'body', items: items.map((item) => toItem(item, totals)) }
}

function toItem(value: unknown, totals: Totals): TextItem | ImageRow {
  // Whatever isn't a text item is tried as an image, and what is neither is refused there.
  const written = textItem(value)
  if (!written) return toImageRow(value, totals)
  const { text } = written
  // Only what the earlier texts left over is allowed: had they used 100 characters, this one could
  // have at most the limit less 100.
  must(isWellFormedText(text, LIMITS.text - totals.text), INVALID)
  totals.text += text.length
  return { kind: 'text', text }
}

function toImageRow(value: unknown, totals: Totals): ImageRow {
  const image = plainRecord(value, IMAGE_KEYS)
  must(image?.kind === 'image', INVALID)
  const sizes = [image.naturalWidth, image.naturalHeight]
  totals.images += 1
  must(typeof image.complete === 'boolean' && typeof image.srcset === 'boolean', INVALID)
  must(
    sizes.every((size) => isWhole(size, 0, MAX_NATURAL_SIZE)),
    INVALID,
  )
  must(totals.images <= LIMITS.images, INVALID)

  const assetKey = provenKey(image)
  must(assetKey, 'image-identity-unproven')
  // A size of 0 is valid data and passes the range check above, but it means that no picture was
  // decoded, so it gets this reason of its own.
  must(image.complete && !sizes.includes(0), 'image-not-decoded')
  const src = String(image.src)
  return { kind: 'image', assetKey, src, currentSrc: src, decoded: true, srcset: false }
}
