/*
 * Turns a quote reply into a typed quote, but only after matching it against the request. Article
 * and category are compared first, then the set of media, then their placements and at last the
 * total, and the first mismatch throws with a text that asks for a new quote. The parsed quote can
 * afterwards be held against the media as the user saw them, to find those whose price has moved.
 */
import { ensure, requireObject } from '../readers.ts'
import { parseMediaResource, type MediaResource } from './catalog.ts'
import {
  areDistinct,
  MEDIA_INVALID,
  readKey,
  readList,
  readMoney,
  readName,
  readText,
  readTime,
  sumAmounts,
} from './fields.ts'
import {
  MAX_ORDER_MEDIA,
  PLACEMENT_LABELS,
  type MediaCategory,
  type PlacementKey,
} from './labels.ts'

export type MediaArticle = ReturnType<typeof parseMediaArticle>
/** The prices that the service holds for one article and its media, until `expiresAt`. */
export type MediaQuote = ReturnType<typeof parseMediaQuote>

export interface QuoteRequest {
  category: MediaCategory
  contentId: string
  mediaIds: string[]
  /** By medium; only when one of them has placements. */
  placements?: Record<string, PlacementKey>
}

export function parseMediaArticle(value: unknown) {
  const article = requireObject(value, MEDIA_INVALID)
  return {
    id: readName(article.id, 200),
    title: readName(article.title, 1000),
    /** HTML. */
    content: readText(article.content, 2_000_000),
    type: readText(article.type, 100),
    status: readText(article.status, 100),
    createdAt: readTime(article.createdAt),
    updatedAt: readTime(article.updatedAt),
  }
}

export function parseMediaArticles(reply: unknown): MediaArticle[] {
  return readList(reply, '文章列表无法确认').map(parseMediaArticle)
}

/** Only a quote for exactly what was asked is one. */
export function parseMediaQuote(reply: unknown, request: QuoteRequest) {
  const { category, contentId, mediaIds, placements } = request
  const quote = requireObject(reply, MEDIA_INVALID)
  const article = parseMediaArticle(quote.article)
  const total = readMoney(quote.total)
  ensure(
    quote.mode === 'manual' &&
      quote.category === category &&
      article.id === contentId &&
      Array.isArray(quote.media),
    '报价对应的稿件或分类已变化，请重新报价',
  )
  // The check above has shown that media is an array, so it can be mapped from here on.
  const media = quote.media.map(parseQuotedMedium)
  const ids = media.map(({ id }) => id)
  // The quoted ids are distinct and as many as the requested ones, so finding each requested id
  // among them makes the two sets equal, in whatever order. This relies on mediaIds having no
  // duplicates of its own.
  ensure(
    ids.length > 0 &&
      ids.length <= MAX_ORDER_MEDIA &&
      areDistinct(ids) &&
      ids.length === mediaIds.length &&
      mediaIds.every((id) => ids.includes(id)) &&
      media.every((medium) => medium.category === category && medium.enabled),
    '报价对应的媒体已变化，请重新报价',
  )
  // Without a placement both sides are undefined and agree. One that wasn't asked for is refused
  // just like a missing or a different one.
  ensure(
    media.every(({ id, placement }) => placement?.key === placements?.[id]),
    '报价对应的投放版位已变化，请重新报价',
  )
  ensure(sumAmounts(media) === total, '报价合计与明细不一致，请重新报价')
  return {
    id: readName(quote.id),
    category,
    article,
    media,
    total,
    createdAt: readTime(quote.createdAt),
    expiresAt: readTime(quote.expiresAt),
  }
}

/** The ids of the quoted media that cost something else than the user saw when choosing them. */
export function findRepricedMedia(quote: MediaQuote, seen: readonly MediaResource[]): string[] {
  const repriced = quote.media.filter(({ id, amount, placement }) => {
    const medium = seen.find((candidate) => candidate.id === id)
    // The price to compare is that of the quoted placement. Without one, or if the seen medium
    // doesn't list it, the medium's own amount is used.
    const offer = medium?.profile.placements.find(({ key }) => key === placement?.key) ?? medium
    // A medium that isn't in `seen` has no offer to compare with, so it isn't reported.
    return offer !== undefined && offer.amount !== amount
  })
  return repriced.map(({ id }) => id)
}

/** The placement that a quote or an order names, if it names one. */
export function readChosenPlacement(value: unknown, label: unknown, message: string) {
  // Only undefined means that none was named; null goes on to readKey.
  if (value === undefined) return undefined
  const key = readKey(value, PLACEMENT_LABELS, message)
  return { key, label: label === undefined ? PLACEMENT_LABELS[key] : readName(label, 40) }
}

function parseQuotedMedium(value: unknown) {
  // The selection is taken from the raw value here, and parseMediaResource reads the same value
  // again for the rest.
  const { selectedPlacement: key, selectedPlacementLabel: label } = requireObject(
    value,
    MEDIA_INVALID,
  )
  return {
    ...parseMediaResource(value),
    placement: readChosenPlacement(key, label, '报价投放版位无法确认，请重新报价'),
  }
}
