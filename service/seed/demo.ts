import type { Store } from '../store.ts'
import { seedAccounts } from './accounts.ts'
import { seedAlbum } from './album.ts'
import { seedArticles } from './articles.ts'
import { seedBrandProfile } from './brand-profile.ts'
import { seedCommands } from './commands.ts'
import { seedGenerationRequests } from './generation-requests.ts'
import { seedImageText } from './image-text.ts'
import { seedKeywords } from './keywords.ts'
import { seedKnowledge } from './knowledge.ts'
import { seedLedger } from './ledger.ts'
import { seedLogs } from './logs.ts'
import { seedUnansweredJobs } from './monitoring-jobs.ts'
import { seedMonitoring } from './monitoring.ts'
import { seedOptimization } from './optimization.ts'
import { seedPlatformAccounts } from './platform-accounts.ts'
import { seedPublishTasks } from './publish-tasks.ts'
import { seedPublishingSources } from './publishing-sources.ts'
import { seedTraining } from './training.ts'
import { seedWordLibrary } from './word-library.ts'

/** The demo: "示例净水", a small maker of water purifiers, with everybody around it. */
export function seedDemo(store: Store): void {
  seedAccounts(store)
  seedAlbum(store)
  seedBrandProfile(store)
  seedKeywords(store)
  seedWordLibrary(store)
  seedKnowledge(store)
  seedCommands(store)
  seedArticles(store)
  seedGenerationRequests(store)
  seedImageText(store)
  seedPlatformAccounts(store)
  seedPublishingSources(store)
  seedPublishTasks(store)
  seedMonitoring(store)
  seedUnansweredJobs(store)
  seedTraining(store)
  seedOptimization(store)
  seedLedger(store)
  seedLogs(store)
}
