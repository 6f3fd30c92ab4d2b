/** Judges the body of the publish request. A broken body is refused; one that differs is only noted. */
import { isStandardUuid } from '#bridge/identifiers.ts'
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../../core/digest.ts'
import { areDistinct, sameList } from '../../kit/lists.ts'
import { declarationMatches } from '../shared/declaration-bind.ts'
import { isCaption, isTitle, MAX_CARDS, MAX_FILE_ID_LENGTH } from '../shared/note-identity.ts'
import { frozen, isPlainObject, ownValue, plainList, plainRecord } from '../shared/plain-data.ts'
import { must } from '../shared/refused.ts'
import { strictJson } from '../shared/strict-json.ts'
import type { ExpectedPost, SEMANTIC_REASONS } from './publication-contract.ts'

const MAX_CARD_SIDE = 1_000_000
const LIKE_AN_ADDRESS = /[\s?#]|^[a-z][a-z\d+.-]*:|^\/\/|:\/\//iu
const CONTROL_CHARACTER = /[^ -~\u0080-\u{10FFFF}]/u
const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&apos;': "'",
  '&nbsp;': '\u00A0',
  '&#160;': '\u00A0',
}

export type SemanticReason = (typeof SEMANTIC_REASONS)[number]

export interface PostedCard {
  fileId: string
  width: number
  height: number
}

export interface RequestForm {
  postedIds: string[]
  cards: PostedCard[]
}

export interface RequestDiagnostics {
  titleField: FieldDiagnostic
  descField: FieldDiagnostic
  imageCount: number
  traceCount: number
  cardCountMatch: boolean
  traceMatch: boolean
  declarationMatch: boolean
  onlyTextMismatch: boolean
}

export interface RequestCheck {
  /** The first difference from what was expected. */
  semanticReason: SemanticReason | null
  /** Only when nothing differs. */
  request: RequestForm | null
  /** Only when nothing but title or description differs. */
  readbackRequest: RequestForm | null
  diagnostics: RequestDiagnostics
}

type FieldDiagnostic = ReturnType<typeof fieldDiagnostic>

export function beginData(value: unknown): ExpectedPost {
  const fields = plainRecord(value, ['nonce', 'title', 'caption', 'cardCount', 'declareAI'])
  const { nonce, title, caption, cardCount, declareAI } = fields ?? {}
  must(isStandardUuid(nonce) && isTitle(title) && isCaption(caption), 'begin-invalid')
  must(isWhole(cardCount, 1, MAX_CARDS) && typeof declareAI === 'boolean', 'begin-invalid')
  return frozen({ nonce, title, caption, cardCount, declareAI })
}

export function requestData(postData: unknown, expected: ExpectedPost): RequestCheck {
  const body = strictJson(postData, 'request-json-invalid')
  const common = ownValue(body, 'common')
  const gallery = ownValue(body, 'image_info')
  must(isPlainObject(common) && isPlainObject(gallery), 'request-shape-invalid')
  const cards = readCards(gallery.images)
  const postedIds = cards.map(({ fileId }) => fileId)
  const traceIds = readTrace(common.capa_trace_info)
  const binds = strictJson(common.business_binds, 'request-declaration-invalid')
  must(isPlainObject(binds), 'request-declaration-invalid')

  const titleField = fieldDiagnostic(common.title, expected.title)
  const descField = fieldDiagnostic(common.desc, expected.caption)
  const matches = {
    cardCountMatch: cards.length === expected.cardCount,
    traceMatch: sameList(traceIds, postedIds),
    declarationMatch: declarationMatches(binds.userDeclarationBind, expected.declareAI),
  }
  const textMatch = titleField.exactMatch === true && descField.exactMatch === true
  const verdicts: [boolean, SemanticReason][] = [
    [textMatch, 'request-fields-mismatch'],
    [matches.cardCountMatch, 'request-card-count-mismatch'],
    [matches.traceMatch, 'request-trace-mismatch'],
    [matches.declarationMatch, 'request-declaration-mismatch'],
  ]
  const semanticReason = verdicts.find(([holds]) => !holds)?.[1] ?? null
  const onlyTextMismatch =
    !textMatch && titleField.isString && descField.isString && Object.values(matches).every(Boolean)
  return frozen({
    semanticReason,
    request: semanticReason ? null : { postedIds, cards },
    readbackRequest: onlyTextMismatch ? { postedIds, cards } : null,
    diagnostics: {
      titleField,
      descField,
      imageCount: cards.length,
      traceCount: traceIds.length,
      ...matches,
      onlyTextMismatch,
    },
  })
}

function readCards(list: unknown): PostedCard[] {
  const images = plainList(list, MAX_CARDS)
  must(images, 'request-card-count-mismatch')
  const cards = images.map((image) => {
    must(isPlainObject(image), 'request-image-invalid')
    const { file_id: fileId, width, height } = image
    must(isRequestFileId(fileId) && isSide(width) && isSide(height), 'request-image-invalid')
    return { fileId, width, height }
  })
  must(areDistinct(cards.map(({ fileId }) => fileId)), 'request-image-invalid')
  return cards
}

/** The platform's own record of which cards it made of the long text. */
function readTrace(trace: unknown): string[] {
  const context = strictJson(ownValue(trace, 'contextJson'), 'request-trace-invalid')
  const ids = plainList(ownValue(ownValue(context, 'longTextToImage'), 'imageFileIds'), MAX_CARDS)
  must(ids && ids.every(isRequestFileId) && areDistinct(ids), 'request-trace-invalid')
  return ids
}

/** Wider than what a checkpoint takes: anything that can't be an address. */
function isRequestFileId(value: unknown): value is string {
  if (!isWellFormedText(value, MAX_FILE_ID_LENGTH) || value === '') return false
  return !LIKE_AN_ADDRESS.test(value) && !CONTROL_CHARACTER.test(value)
}

function isSide(value: unknown): value is number {
  return isWhole(value, 1, MAX_CARD_SIDE)
}

/** How a text differs, without the text. Only `exactMatch` decides anything. */
function fieldDiagnostic(value: unknown, expected: string) {
  const isString = typeof value === 'string'
  const equalAfter = (change: (text: string) => string) =>
    isString ? change(value) === change(expected) : null
  return {
    isString,
    utf16Length: isString ? value.length : null,
    sha256: isString ? sha256(value) : null,
    expectedUtf16Length: expected.length,
    expectedSha256: sha256(expected),
    exactMatch: equalAfter((text) => text),
    nfcMatch: equalAfter((text) => text.normalize('NFC')),
    crlfMatch: equalAfter((text) => text.replaceAll('\r\n', '\n')),
    knownEntityMatch: isString ? decodeEntities(value) === expected : null,
  }
}

function decodeEntities(text: string): string {
  return text.replaceAll(/&#?\w+;/gu, (entity) => ENTITIES[entity] ?? entity)
}
