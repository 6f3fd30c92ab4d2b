import type { MediaResource } from '../../../contracts/official-media/catalog.ts'
import { sumAmounts } from '../../../contracts/official-media/fields.ts'
import {
  MAX_ORDER_MEDIA,
  type MediaCategory,
  type PlacementKey,
} from '../../../contracts/official-media/labels.ts'
import type { MediaPlacement } from '../../../contracts/official-media/media-profile.ts'
import type { QuoteRequest } from '../../../contracts/official-media/quote.ts'

export interface CartEntry {
  /** As it was when it was put in, and never refreshed: a quote's prices are compared with it. */
  medium: MediaResource
  placement: MediaPlacement | undefined
}

/** In the order of choosing. */
export type Cart = readonly CartEntry[]

/** What a click would make of the cart, cut to its limit. */
export interface CartChange {
  cart: Cart
  overflowed: boolean
}

export function findEntry(cart: Cart, { id }: MediaResource): CartEntry | undefined {
  return cart.find(({ medium }) => medium.id === id)
}

/** Takes the media out when all of them are in; else puts the missing ones in. */
export function toggleMedia(cart: Cart, media: readonly MediaResource[]): CartChange {
  const missing = media.filter((medium) => !findEntry(cart, medium))
  if (missing.length === 0) {
    return limited(cart.filter(({ medium }) => !media.some(({ id }) => id === medium.id)))
  }
  const added = missing.map((medium) => ({ medium, placement: medium.profile.placements[0] }))
  return limited([...cart, ...added])
}

export function pickPlacement(
  cart: Cart,
  medium: MediaResource,
  placement: MediaPlacement,
): CartChange {
  const earlier = findEntry(cart, medium)
  const entry = { medium, placement }
  return limited(earlier ? cart.with(cart.indexOf(earlier), entry) : [...cart, entry])
}

export function entryPrice({ medium, placement }: CartEntry): string {
  return (placement ?? medium).amount
}

export function cartTotal(cart: Cart): string {
  return sumAmounts(cart.map((entry) => ({ amount: entryPrice(entry) })))
}

export function quoteRequest(cart: Cart, category: MediaCategory, contentId: string): QuoteRequest {
  const placements = cart.flatMap(({ medium, placement }): [string, PlacementKey][] =>
    placement ? [[medium.id, placement.key]] : [],
  )
  return {
    category,
    contentId,
    mediaIds: cart.map(({ medium }) => medium.id),
    ...(placements.length > 0 && { placements: Object.fromEntries(placements) }),
  }
}

function limited(cart: Cart): CartChange {
  return { cart: cart.slice(0, MAX_ORDER_MEDIA), overflowed: cart.length > MAX_ORDER_MEDIA }
}
