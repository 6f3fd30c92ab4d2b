import { isStandardUuid } from '#bridge/identifiers.ts'
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { areDistinct } from '../../../kit/lists.ts'
import { frozen, plainList, plainRecord } from '../../shared/plain-data.ts'
import { must } from '../../shared/refused.ts'
import {
  FINAL_LIMITS,
  PERMIT_MS,
  type CardImage,
  type ExpectedNote,
  type XiaohongshuFinalArmInput,
} from '../final-form-contract.ts'
import { cardKey, readFinalFields } from '../final-form-rules.ts'

const INVALID = 'invalid-arm'

export function parsePermit(value: unknown): XiaohongshuFinalArmInput {
  const { nonce, expiresAt, expected } =
    plainRecord(value, ['nonce', 'expiresAt', 'expected']) ?? {}
  const now = Date.now()
  must(isStandardUuid(nonce), INVALID)
  must(isWhole(expiresAt, now + 1, now + PERMIT_MS), INVALID)
  return frozen({ nonce, expiresAt, expected: parseNote(expected) })
}

function parseNote(value: unknown): ExpectedNote {
  const { cards: listed, ...rest } =
    plainRecord(value, ['title', 'caption', 'topics', 'declareAI', 'cards']) ?? {}
  const fields = readFinalFields(rest)
  const cards = plainList(listed, FINAL_LIMITS.cards)?.map(parseCard)
  must(fields && fields.title.trim() && cards?.length, INVALID)
  must(areDistinct(cards.map(({ src }) => cardKey(src))), INVALID)
  return { ...fields, cards }
}

function parseCard(value: unknown): CardImage {
  const { src, currentSrc, naturalWidth, naturalHeight } =
    plainRecord(value, ['src', 'currentSrc', 'naturalWidth', 'naturalHeight']) ?? {}
  must(isWellFormedText(src, FINAL_LIMITS.address) && cardKey(src) && currentSrc === src, INVALID)
  must(isWhole(naturalWidth, 1, FINAL_LIMITS.naturalSize), INVALID)
  must(isWhole(naturalHeight, 1, FINAL_LIMITS.naturalSize), INVALID)
  return { src, currentSrc: src, naturalWidth, naturalHeight }
}
