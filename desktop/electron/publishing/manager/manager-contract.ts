/** What the manager needs of others, and what it hands them. */
import type { PlatformKey } from '#bridge/platforms.ts'
import type { BrowserCookie } from '../../accounts/outside-windows/browser-cookie.ts'
import type { CredentialVault } from '../../accounts/vault/credential-vault.ts'
import type { PackBinding } from '../../packs/page-pack.ts'
import type {
  ClaimedArticle,
  PublishingAdapters,
  Receipt,
  TaskPageScripts,
  WindowReport,
} from '../adapter-contract.ts'
import type {
  PublishingJournalRecord,
  ReadReceiptCheckpoint,
  ReceiptCheckpoint,
} from '../journal/journal-record.ts'
import type { PublishingJournal } from '../journal/publishing-journal.ts'
import type { PublishingContext } from '../publishing-context.ts'
import type { FailureDetails } from '../publishing-error.ts'
import type { PublishingScripts } from '../scripts/page-scripts.ts'
import type { PublishingScenes } from './publishing-scenes.ts'
import type { TaskRow } from './task-row.ts'

export interface PublishingManagerOptions {
  journal: PublishingJournal
  vault: Pick<CredentialVault, 'read' | 'list' | 'revision' | 'refreshSession'>
  adapters: PublishingAdapters
  /** What single platforms add to a claim. */
  claimReaders: readonly ClaimReader[]
  results: ResultRules
  packStore: PublishingScriptSource
  scenes: Pick<PublishingScenes, 'register' | 'detach' | 'dispose'>
  onDiagnostic: (event: Record<string, unknown>) => void
  /** False while an update that the service ordered waits for the host to fall idle. */
  startAllowed: () => boolean
  now?: () => number
  /** How often a lease is renewed. */
  heartbeatMs?: number
  /** How soon a request for a submission that got no answer is sent again. */
  repeatMs?: number
  /** How often a window that was handed to the user is read. */
  manualPollMs?: number
}

/** Gets the service's raw article and task; answers what to keep of them, or refuses the claim. */
export type ClaimReader = (
  article: Record<string, unknown>,
  task: Record<string, unknown>,
) => Pick<ClaimedArticle, 'douyinMusic' | 'douyinVideo'>

export interface PublishingScriptSource {
  /** The latest verified scripts. */
  resolveForTask(platformKey: string): Promise<PublishingScripts>
  restore(binding: PackBinding): Promise<PublishingScripts>
}

/** Works for a signed-in user on its own timer, from the first call of a login to its end. */
export interface BackgroundVerifier {
  attach(context: PublishingContext): void
  detach(scopeId: string): void
  /** Lets go of every login. */
  stop(): void
  dispose(): void
}

/** How a post whose outcome is open is found again. None of it writes to a platform. */
export interface ResultRules {
  /** The platforms that can be rechecked, each with the canonical form of a post's address. */
  platforms: Partial<
    Record<PlatformKey, { publicUrl: (address: string) => string | null | undefined }>
  >
  /** Null for anything but a candidate that the platform's own factory made for this execution. */
  createReceiptCheckpoint(
    candidate: object,
    record: PublishingJournalRecord,
    prepared: unknown,
  ): ReceiptCheckpoint | null
  readReceiptCheckpoint: ReadReceiptCheckpoint
  canArmReceiptFollowup(record: PublishingJournalRecord): boolean
  /** Whether the record's follow-up is due. */
  canFollowReceipt(record: PublishingJournalRecord, row: TaskRow, now: number): boolean
  recheckResult(input: RecheckInput): Promise<Receipt | PendingResult>
}

export interface PendingResult {
  pending: true
  state: string
}

export interface RecheckInput {
  record: PublishingJournalRecord
  task: TaskRow & { retriedAt?: string | undefined }
  cookies: readonly BrowserCookie[]
  captureFailure: boolean
  pageScripts: TaskPageScripts
  signal: AbortSignal
  /** Fails once the task, its account or the login is no longer what the recheck began with. */
  verify: () => Promise<unknown>
  /** Whether the post at this address is another task's, however alike the two are. */
  isOthersReceipt: (url: string) => Promise<boolean>
  onWindowReady: WindowReport
  /** What the platform shows of the post; kept for the user to see. */
  onObservation: (state: string) => Promise<void>
  onState: (state: string, details?: FailureDetails) => void
  /** Runs an action that needs the input slot. */
  withNavigationInput: <T>(action: () => Promise<T>) => Promise<T>
  timeoutMs?: number
  observationMs?: number
}

export interface RecheckCommand {
  commandId: string
  /** Counts only until the recheck is admitted. */
  signal: AbortSignal
  /** Not ordered by the service. */
  automatic?: boolean
  /** A person asked for it: the seven days begin anew. */
  startFollowup?: boolean
  reportControlResult?: (result: Record<string, unknown>) => Promise<unknown>
  /** Called when an admitted recheck has ended. */
  finished?: () => void
}
