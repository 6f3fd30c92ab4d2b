import type {
  AnswerRead,
  Citation,
  Expansion,
  HistoryListing,
  MonitorRuntime,
  PageState,
} from '../page-contract.ts'

/**
 * Where one engine's page differs from chat pages in general. Every member is optional, and one that
 * answers nothing leaves the matter to the common rule. `turn` is always the latest assistant turn.
 */
export interface Dialect {
  requestFailed?(): boolean
  /** Gives a page that is still building itself the time that it needs. */
  awaitPage?(
    first: PageState,
    inspect: () => PageState,
    runtime: MonitorRuntime,
  ): Promise<PageState>
  focusComposer?(runtime: MonitorRuntime): Promise<void>
  readComposer?(runtime: MonitorRuntime): string | undefined

  /** The addresses of saved conversations that may hold the question, and whether any are listed yet. */
  history?(question: string): Pick<HistoryListing, 'urls' | 'isFilled'>
  /** Narrows the assistant turns, and names the user's. */
  pairTurns?(turns: HTMLElement[], question: string): PairedTurns | undefined
  /** Undoes what the page changes in a question when it shows it. */
  comparable?(text: string): string
  progress?(turn: HTMLElement, isWriting: boolean): Progress | undefined
  hasTemporaryAddress?(): boolean
  answeredAt?(turn: HTMLElement): string | undefined

  /** Selects what stands in a turn and is no part of its answer. */
  besideAnswer?: string
  /** Selects what holds links that the answer doesn't cite. */
  besideCitations?: string
  reasoning?: string
  /** What stands in the place of reasoning when there is none. */
  reasoningPlaceholder?: RegExp
  /** Tells of the search, and may hold its links. */
  searchBlock?(turn: HTMLElement): HTMLElement | undefined
  /** The line in which the engine counts what it found. */
  searchSummary?(turn: HTMLElement): string | undefined

  linkTitle?(link: HTMLAnchorElement): string | undefined
  /** Sources that are no links. */
  cards?(root: Element, turn: HTMLElement): SourceCard[]
  panels?(turn: HTMLElement): (Element | undefined)[]
  expand?(
    turn: HTMLElement,
    panels: PanelView,
  ): Promise<Expansion | undefined> | Expansion | undefined
  announcedSources?(turn: HTMLElement): string | undefined
}

export interface PairedTurns {
  turns: HTMLElement[]
  userTurns?: HTMLElement[]
}

export type Progress = Pick<AnswerRead, 'finished' | 'streaming'>

export interface SourceCard {
  element: Element
  url: unknown
  title: unknown
}

export interface PanelView {
  /** The addresses that the panels showed before any click. */
  before: string[]
  linksIn: (root: Element) => Citation[]
  /** The result of an opening. `own` are links that were shown before and yet are this answer's. */
  opened: (own?: Citation[]) => Expansion
}
