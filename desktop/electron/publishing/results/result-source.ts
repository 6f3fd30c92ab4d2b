/**
 * Where and how the result of a post can be read on one platform. Each platform's folder writes its
 * own source; the result machine knows no platform by name.
 */
import type { PlatformKey } from '#bridge/platforms.ts'
import type { ClaimedArticle, Receipt } from '../adapter-contract.ts'
import type { ReadReceiptCheckpoint, ReceiptCheckpoint } from '../journal/journal-record.ts'
import type {
  PublishingWindowDefinition,
  ResultQuery,
  ResultState,
} from '../window/window-contract.ts'
import type { ResultReadOptions, ResultWindow } from './machine/read-options.ts'

export type ResultSources = Readonly<Partial<Record<PlatformKey, ResultSource>>>

export type ResultSource = PageResultSource | CheckpointResultSource

/** Gives every address of one post the same text, and null to any other address. */
export type PublicAddressRule = (address: string) => string | null

/** A platform whose posts are proved on their public pages. */
export interface PageResultSource {
  /** The reading window: `name` labels it and the messages, `commandHosts` include the public ones. */
  pages: Omit<PublishingWindowDefinition, 'gateNavigation' | 'beforeNavigate'>
  publicUrl: PublicAddressRule
  prepare(article: ClaimedArticle): SoughtPost
  /** Without it only a post whose address is known can be read. */
  manager?: ManagementList
}

/** One claimed article, as its platform would show it. */
export interface SoughtPost {
  /** The prepared content: lists are searched for its title, and `public` compares it. */
  content: { title: string }
  /** What `public` must know besides, on the page at this canonical address. */
  publicInput?(url: string): object
  /** These two replace the row's, where they depend on the kind of post. */
  name?: string
  publicUrl?: PublicAddressRule
  /** Where the back office's own answers tell more than its page. Called before the first load. */
  watchWorks?(browser: ResultWindow): WorkList
}

/** The platform's own list of works. A published work of it needs no public page. */
export interface WorkList {
  match(period: { sinceMs: number; nowMs: number }): Promise<ListedWork | null | undefined>
  dispose(): void
}

export type ListedWork = Pick<ResultState, 'submittedAt' | 'url'> & {
  /** Only a row's states and "ambiguous" overrule the page. */
  state: string
  titleMatched?: boolean
}

/** The page on which an account's posts are listed with their states. */
export interface ManagementList {
  url: string
  /** Whether a page of the list's origin is the list. Otherwise the path of `url` tells. */
  isAt?(page: URL): boolean
  /** Looked into when the list keeps showing nothing of the post. */
  draftsUrl?: string
  /** A page of the back office whose recent drafts count once the list shows nothing. */
  homePath?: string
  /** Puts the link of a row right before the address rule sees it. */
  rowLink?(address: string): string
  /** A published row is followed by its link alone, never clicked. */
  linksOnly?: boolean
  /** The public address that a page of the back office stands for, where a click on a row leads there. */
  detail?: PublicAddressRule
  /** For a list that loading its address again would not load. */
  refresh?(browser: ResultWindow, query: ResultQuery): Promise<unknown>
  /** The list's reader has a version of its own: the member that must be 1, and what to say if not. */
  ownVersion?: { member: keyof ResultState; outdatedText: string }
}

/** A platform whose posts are proved in its back office, by the checkpoint of their submission. */
export interface CheckpointResultSource {
  publicUrl: PublicAddressRule
  checkpoint: {
    read: ReadReceiptCheckpoint
    recover(options: CheckpointRecovery): Promise<Receipt>
  }
}

export interface CheckpointRecovery extends Pick<
  ResultReadOptions,
  | 'cookies'
  | 'pageScripts'
  | 'signal'
  | 'verify'
  | 'withNavigationInput'
  | 'onWindowReady'
  | 'onState'
> {
  checkpoint: ReceiptCheckpoint
  show: false
  timeoutMs: number
  managerWaitMs: number
  pollMs: number
  refreshMs: number
  assertCurrent: () => void
}
