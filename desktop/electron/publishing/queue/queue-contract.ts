/** What the hosted queue needs of others. */
import type { PublishingAdapters } from '../adapter-contract.ts'
import type { PublishingJournal } from '../journal/publishing-journal.ts'
import type { PublishingManager } from '../manager/publishing-manager.ts'
import type { PublishingPlans } from '../plans/publishing-plans.ts'
import type { PublishingDailyLimits } from './daily/publishing-daily-limits.ts'
import type { PublishingQueuePreferences } from './publishing-queue-preferences.ts'

export interface QueueServices {
  manager: Pick<
    PublishingManager,
    | 'prepare'
    | 'approve'
    | 'recoverReceipt'
    | 'status'
    | 'focus'
    | 'close'
    | 'detach'
    | 'hasActive'
    | 'keepReview'
    | 'accountBusy'
    | 'localAccounts'
    | 'preflightCredentials'
    | 'resumeObservedReceipts'
  >
  journal: Pick<PublishingJournal, 'queueReadScope' | 'absenceSnapshot' | 'revision'>
  /** Tells which platforms this client publishes to. The queue itself calls none of them. */
  adapters: PublishingAdapters
  preferences: Pick<PublishingQueuePreferences, 'settings' | 'write'>
  dailyLimits: Pick<PublishingDailyLimits, 'read' | 'available' | 'guard'>
  plans: Pick<PublishingPlans, 'tick'>
  now: () => number
  /** With 0 the queue takes no step by itself. */
  pollMs: number
}
