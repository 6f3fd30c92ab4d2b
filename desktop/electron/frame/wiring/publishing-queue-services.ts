import { join } from 'node:path'
import { safeStorage } from 'electron'
import type { PublishingAdapters } from '../../publishing/adapter-contract.ts'
import type { PublishingJournal } from '../../publishing/journal/publishing-journal.ts'
import type { PublishingManager } from '../../publishing/manager/publishing-manager.ts'
import { PublishingPlanStore } from '../../publishing/plans/publishing-plan-store.ts'
import { PublishingPlans } from '../../publishing/plans/publishing-plans.ts'
import { PublishingDailyLimits } from '../../publishing/queue/daily/publishing-daily-limits.ts'
import { PublishingQueuePreferences } from '../../publishing/queue/publishing-queue-preferences.ts'
import { PublishingQueue } from '../../publishing/queue/publishing-queue.ts'
import { terminalSyncVerifier } from '../../publishing/queue/terminal/publishing-terminal-sync.ts'

export interface UnattendedPublishingOptions {
  userData: string
  manager: PublishingManager
  journal: PublishingJournal
  adapters: PublishingAdapters
  startAllowed: () => boolean
}

/** Builds what keeps publishing going without a person at the screen. */
export function buildUnattendedPublishing(options: UnattendedPublishingOptions) {
  const { userData, manager, journal, adapters, startAllowed } = options
  const encrypted = (folder: string) => ({ root: join(userData, folder), encryption: safeStorage })
  const preferences = new PublishingQueuePreferences(join(userData, 'publishing-queue'))
  const store = new PublishingPlanStore(encrypted('publishing-plans'))
  const plans = new PublishingPlans({ store, manager, startAllowed })
  const dailyLimits = new PublishingDailyLimits(encrypted('publishing-daily-limits'))
  const queue = new PublishingQueue({ manager, journal, adapters, preferences, plans, dailyLimits })
  manager.addVerifier(terminalSyncVerifier({ manager, journal }))
  return { queue, plans, dailyLimits }
}
