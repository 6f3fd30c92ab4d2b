/** Decides whether an exchange is the platform painting the certified note in the verified layout. */
import { isDeepStrictEqual } from 'node:util'
import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../../core/digest.ts'
import { normalizePublishingText } from '../../../publishing/content/publishing-text.ts'
import { areDistinct } from '../../kit/lists.ts'
import {
  XHS_LAYOUT_LIMITS as LIMITS,
  type PlacedImage,
  type XiaohongshuLayoutEvidence,
  type XiaohongshuSourceCertificate,
} from '../layout/layout-contract.ts'
import { isOwnedXiaohongshuLayoutEvidence } from '../layout/proof/layout-evidence.ts'
import { assetKey } from '../shared/asset-key.ts'
import { frozen, plainList, plainRecord } from '../shared/plain-data.ts'
import { must, reasonOf } from '../shared/refused.ts'
import { boundedJson, isMetadata, isNumberFrom, MAX_NUMBER } from './bounded-json.ts'
import { requestCards, type CardItem } from './request-cards.ts'

const NO_IMAGE_STYLE = 2
const COVER_TEXTS = ['authorText', 'summeryText', 'readingStats', 'imgPath'] as const
const COVER_FLAGS = ['darkMode', 'authorDarkMode', 'titleDarkMode'] as const
const COVER_NUMBERS = ['wordNum', 'costTime'] as const

/** Says that the data agree. Nobody has looked at the cards' pixels. */
export interface XiaohongshuGenerationReceipt {
  readonly version: 1
  readonly officialGenerationVerified: true
  /** The cover included. */
  readonly cardCount: number
  readonly sourceImageCount: number
  readonly textLength: number
  readonly inputDigest: string
  readonly responseDigest: string
  readonly sourceRasterLineageVerified: false
  readonly rasterContentVerified: false
  readonly uploadVerified: false
  readonly allowPublish: false
}

interface XiaohongshuGenerationOutput {
  /** Signed addresses: never logged, stored or handed to a page. */
  readonly expectedRenderedUrls: readonly string[]
}

type ReceiptCheck =
  | { ready: true; reason: 'generation-verified'; receipt: XiaohongshuGenerationReceipt }
  | { ready: false; reason: string }

/** By identity: a copy of a receipt has no output and is not owned. */
const outputs = new WeakMap<object, XiaohongshuGenerationOutput>()

export function createXiaohongshuGenerationReceipt(input: unknown): ReceiptCheck {
  try {
    const given = plainRecord(input, ['evidence', 'requestBody', 'responseBody', 'httpStatus'])
    must(given, 'generation-input-invalid')
    const { evidence, requestBody, responseBody, httpStatus } = given
    must(isOwnedXiaohongshuLayoutEvidence(evidence), 'layout-evidence-unowned')
    const { source, layout } = evidence
    checkRequest(requestBody, evidence)
    must(httpStatus === 200, 'response-http-unconfirmed')
    const expectedRenderedUrls = renderedAddresses(responseBody, layout.totalCards)
    const receipt: XiaohongshuGenerationReceipt = frozen({
      version: 1,
      officialGenerationVerified: true,
      cardCount: layout.totalCards,
      sourceImageCount: source.images.length,
      textLength: source.text.length,
      inputDigest: sha256(String(requestBody)),
      responseDigest: sha256(String(responseBody)),
      sourceRasterLineageVerified: false,
      rasterContentVerified: false,
      uploadVerified: false,
      allowPublish: false,
    })
    outputs.set(receipt, frozen({ expectedRenderedUrls }))
    return frozen({ ready: true, reason: 'generation-verified', receipt })
  } catch (error) {
    return frozen({ ready: false, reason: reasonOf(error, 'generation-input-invalid') })
  }
}

export function isOwnedXiaohongshuGenerationReceipt(
  value: unknown,
): value is XiaohongshuGenerationReceipt {
  return outputs.has(value as object)
}

export function getOwnedXiaohongshuGenerationOutput(
  receipt: unknown,
): XiaohongshuGenerationOutput | undefined {
  return outputs.get(receipt as object)
}

function checkRequest(body: unknown, { source, layout }: XiaohongshuLayoutEvidence): void {
  const root = plainRecord(boundedJson(body, 'request-json-invalid'), [
    'article_content',
    'album_id',
  ])
  must(root && isWhole(root.album_id, 0, MAX_NUMBER), 'request-root-invalid')
  const content = boundedJson(root.article_content, 'request-json-invalid')
  const article = plainRecord(content, ['config', 'cards'])
  must(article, 'request-article-schema-invalid')
  checkConfig(article.config, source)

  // The cover is no card of the request.
  const [, ...bodies] = layout.cards
  const given = plainList(article.cards, LIMITS.cards)
  must(given?.length === bodies.length, 'request-card-count-mismatch')
  const cards = requestCards(given)
  compareWithSource(cards.flat(), source)
  const laidOut = bodies.map(({ items }) => tokens(items))
  must(isDeepStrictEqual(cards.map(tokens), laidOut), 'layout-card-mismatch')
}

function checkConfig(value: unknown, source: XiaohongshuSourceCertificate): void {
  const config = plainRecord(value, ['cover'], ['colorMap', 'themeId'])
  must(config, 'request-config-invalid')
  const { colorMap = {}, themeId = 0 } = config
  must(isMetadata(colorMap, 64), 'request-color-metadata-invalid')
  must(isWhole(themeId, 0, MAX_NUMBER), 'request-theme-invalid')

  const cover = plainRecord(
    config.cover,
    ['titleText', 'coverImages', 'styleType', ...COVER_TEXTS],
    [...COVER_FLAGS, ...COVER_NUMBERS],
  )
  must(cover, 'cover-schema-invalid')
  const { author, summary, decorationKeys } = source.cover
  const holdsOnlyTitle =
    isWellFormedText(cover.titleText, LIMITS.title) &&
    onOneLine(cover.titleText) === onOneLine(source.title) &&
    [author, summary, decorationKeys].every(({ length }) => length === 0) &&
    COVER_TEXTS.every((key) => cover[key] === '') &&
    plainList(cover.coverImages, 0) &&
    cover.styleType === NO_IMAGE_STYLE &&
    COVER_FLAGS.every((key) => cover[key] === undefined || typeof cover[key] === 'boolean') &&
    COVER_NUMBERS.every((key) => cover[key] === undefined || isNumberFrom(0, cover[key]))
  must(holdsOnlyTitle, 'cover-mismatch')
}

function onOneLine(title: string): string {
  return title.normalize('NFC').replaceAll(/[\r\n]/gu, '')
}

function compareWithSource(items: CardItem[], source: XiaohongshuSourceCertificate): void {
  const images: PlacedImage[] = []
  let text = ''
  for (const item of items) {
    if (item.kind === 'text') text += item.text
    else images.push({ assetKey: item.assetKey, prefixText: normalizePublishingText(text) })
  }
  must(normalizePublishingText(text) === source.text, 'request-text-mismatch')
  must(images.length === source.images.length, 'source-image-count-mismatch')
  for (const [index, image] of images.entries()) {
    must(source.images[index]?.assetKey === image.assetKey, 'source-image-key-mismatch')
    must(source.images[index].prefixText === image.prefixText, 'source-image-prefix-mismatch')
  }
}

/** A card as runs of text with the keys of its images between them: how it is cut into nodes is free. */
function tokens(items: readonly CardItem[]): string[] {
  const found: string[] = []
  let run = ''
  for (const item of items) {
    if (item.kind === 'text') {
      run += item.text
    } else {
      found.push(normalizePublishingText(run), item.assetKey)
      run = ''
    }
  }
  return [...found, normalizePublishingText(run)]
}

function renderedAddresses(body: unknown, cardCount: number): string[] {
  const parsed = boundedJson(body, 'response-json-invalid')
  const root = plainRecord(parsed, ['code', 'success', 'data'], ['msg', 'message'])
  const addresses = plainList(plainRecord(root?.data, ['article_images'])?.article_images, Infinity)
  must(root?.code === 0 && root.success === true && addresses, 'response-invalid')
  must(addresses.length === cardCount, 'response-card-count-mismatch')
  const keys = addresses.map((address) => assetKey(address, 'generation'))
  must(!keys.includes(''), 'response-url-invalid')
  must(areDistinct(keys), 'response-duplicate-url')
  return addresses.map(String)
}
