import type { Source, TurnView } from '../chat-contract.ts'
import type { Composer } from './composers.ts'

/**
 * All in which one engine's page differs from the others: its markup and its addresses. Texts from
 * outside arrive escaped.
 */
export interface ChatLook {
  colour: string
  /** Markup for the foot of the side bar. */
  account: (name: string) => string
  guest: (signInAddress: string) => string
  /** The page takes everybody for a guest until the engine's account service has answered. */
  asksForAccount?: boolean
  composer: (place: HTMLElement) => Composer
  composerDelayMs?: number
  sendControl: string
  stopControl?: string
  /** Whatever has `data-opens` shows the sources: `shown` here, or in the panel. */
  turn: (turn: TurnView, shown: Source[]) => string
  panel?: (turn: TurnView, shown: Source[]) => string
  /** The path of a conversation. */
  address: (id: string) => string
  /** What stands in the address until the first words have come. */
  provisionalAddress?: () => string
  /** Where a conversation's address leads in a browser that hasn't loaded the app before. */
  coldStartAddress?: string
}
