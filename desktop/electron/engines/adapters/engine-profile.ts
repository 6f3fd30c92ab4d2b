import type { EngineSelectors } from '../page-contract.ts'

/** What the host knows of one engine. Its page's peculiarities stand in the `page/` beside it. */
export interface EngineProfile {
  readonly name: string
  /** The start page. */
  readonly url: string
  /** The exact hosts of its chat pages. */
  readonly hosts: readonly string[]
  /** Login pages and cookies may lie on these and on everything below them. */
  readonly domains: readonly string[]
  /** No login domain, but its domain cookies are kept. */
  readonly parentCookieDomain?: string
  /** The cookies that prove a login. */
  readonly cookies: readonly string[]
  /** Tried before those that all engines share. */
  readonly selectors: Partial<EngineSelectors>
  /** A conversation's address may fall back to the chat home while the login is still restored. */
  readonly losesDeepLinks?: true
  /** The chat homes on which it stays for good when a challenge has cost it the conversation. */
  readonly homesAfterLostChallenge?: readonly string[]
  /** Removes from a conversation's address what the engine sometimes drops by itself. */
  readonly plainAddress?: (address: URL) => URL
}
