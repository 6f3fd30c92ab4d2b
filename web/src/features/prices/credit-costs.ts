import { useSyncExternalStore } from 'react'
import { isRecord } from '#bridge/shapes.ts'
import { ConsoleApi } from '../../api/index.ts'
import { asObject, textOr } from '../../contracts/readers.ts'
import {
  ALBUM_DESCRIPTION_UNIT_COST,
  COMMAND_PROMPT_UNIT_COST,
  GENERATION_UNIT_COST,
  IMAGE_TEXT_UNIT_COST,
  isValidPrice,
  KEYWORD_UNIT_COST,
  KNOWLEDGE_UNIT_COST,
  MONITOR_UNIT_COST,
} from '../../domain/prices.ts'
import { currentOwner } from '../../session/owner.ts'
import { onSessionChange } from '../../session/session-store.ts'

/**
 * What each paid action costs the signed-in account, in credits per unit. Requests carry the price
 * that the user saw, and the service refuses them once it has another one.
 */
const DEFAULT_CREDIT_COSTS = Object.freeze({
  generation: GENERATION_UNIT_COST,
  keyword: KEYWORD_UNIT_COST,
  monitor: MONITOR_UNIT_COST,
  command_prompt: COMMAND_PROMPT_UNIT_COST,
  website_profile: 1,
  knowledge: KNOWLEDGE_UNIT_COST,
  album_description: ALBUM_DESCRIPTION_UNIT_COST,
  website_design: 200,
  image_text: IMAGE_TEXT_UNIT_COST,
  monitor_training: 1,
})
export type CreditCostTable = Readonly<Record<keyof typeof DEFAULT_CREDIT_COSTS, number>>

interface Prices {
  costs: CreditCostTable
  /** The service's own words on who sets the prices; mostly empty. */
  consumerNotice: string
}
const DEFAULT_PRICES: Prices = { costs: DEFAULT_CREDIT_COSTS, consumerNotice: '' }

const UPDATED = 'vyr-credit-costs-updated'

/** By user, so that whoever signs in again sees the right prices at once. */
const known = new Map<string, Prices>()
/** The newest request. What an older one brings is dropped. */
let reading: { session: string; result: Promise<void> } | undefined

export function useCreditCosts(): CreditCostTable {
  return useSyncExternalStore(followPricesAndSession, () => currentPrices().costs)
}

export function useConsumerNotice(): string {
  return useSyncExternalStore(followPrices, () => currentPrices().consumerNotice)
}

const PRICE_CHANGED_CODES = [
  'GENERATION_PRICE_CHANGED',
  'KEYWORD_PRICE_CHANGED',
  'KEYWORD_CREATE_PRICE_CHANGED',
  'COMMAND_PRICE_CHANGED',
  'WEBSITE_PROFILE_PRICE_CHANGED',
  'KNOWLEDGE_PRICE_CHANGED',
  'ALBUM_DESCRIPTION_PRICE_CHANGED',
  'OPTIMIZATION_PRICE_CHANGED',
  'WEBSITE_PRICE_CHANGED',
]

/**
 * Takes the code of any refused request. When it is true the price has changed: the prices are read
 * again, and the next attempt is a new request that the user confirms anew.
 */
export function handlePriceChangedCode(code: string | undefined): boolean {
  if (code === undefined || !PRICE_CHANGED_CODES.includes(code)) return false
  void loadPrices(true)
  return true
}

/** Takes the reply to a save of the prices. A read still under way would bring the old ones back. */
export function applyCreditCosts(reply: unknown): void {
  const { userId } = currentOwner()
  reading = undefined
  if (userId) known.set(userId, readPrices(reply))
  window.dispatchEvent(new Event(UPDATED))
}

/** The prices on every page, for whatever may have changed them. */
export const SHOWN_PRICES = { reload: () => void loadPrices(true) }

function currentPrices(): Prices {
  return known.get(currentOwner().userId) ?? DEFAULT_PRICES
}

/** Never fails: without an answer the prices stay as they are. Forced, it joins no other request. */
function loadPrices(force = false): Promise<void> {
  const { userId, token } = currentOwner()
  const session = JSON.stringify([userId, token])
  if (reading?.session === session && !force) return reading.result
  reading = undefined
  if (!userId) return Promise.resolve()

  const read = async () => {
    const prices = await ConsoleApi.creditCosts().then(readPrices, () => undefined)
    if (reading?.result !== result) return
    reading = undefined
    if (!prices) return
    known.set(userId, prices)
    window.dispatchEvent(new Event(UPDATED))
  }
  const result = read()
  reading = { session, result }
  return result
}

/** What the service leaves out, or names a price that can't be one, has its default price. */
export function readPrices(reply: unknown): Prices {
  const members = asObject(reply)
  const named = isRecord(members.costs) ? members.costs : members
  const costs = Object.entries(DEFAULT_CREDIT_COSTS).map(([action, price]) => {
    const own = named[action]
    return [action, isValidPrice(own) ? own : price]
  })
  return {
    costs: Object.fromEntries(costs) as CreditCostTable,
    consumerNotice: textOr(members.consumerNotice, ''),
  }
}

function followPrices(listen: () => void): () => void {
  window.addEventListener(UPDATED, listen)
  void loadPrices()
  return () => window.removeEventListener(UPDATED, listen)
}

function followPricesAndSession(listen: () => void): () => void {
  const reload = () => {
    listen()
    void loadPrices(true)
  }
  const stopListening = onSessionChange(reload)
  const stopFollowing = followPrices(listen)
  return () => {
    stopListening()
    stopFollowing()
  }
}
