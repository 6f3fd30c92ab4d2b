import type { Store } from '../store.ts'
import { seedAccounts } from './accounts.ts'
import { seedAlbum } from './album.ts'
import { seedApiKeys } from './api-keys.ts'
import { seedArticles } from './articles.ts'
import { seedBrandProfile } from './brand-profile.ts'
import { seedCommands } from './commands.ts'
import { seedDomainRequests } from './domain-requests.ts'
import { seedDouyinShares } from './douyin-shares.ts'
import { seedEndedEvaluations } from './evaluations.ts'
import { seedFleet } from './fleet.ts'
import { seedGenerationRequests } from './generation-requests.ts'
import { seedImageText } from './image-text.ts'
import { seedKeywords } from './keywords.ts'
import { seedKnowledge } from './knowledge.ts'
import { seedLedger } from './ledger.ts'
import { seedLogs } from './logs.ts'
import { seedMediaCatalogue } from './media-catalogue.ts'
import { seedMediaOrders } from './media-orders.ts'
import { seedUnansweredJobs } from './monitoring-jobs.ts'
import { seedMonitoring } from './monitoring.ts'
import { seedOptimization } from './optimization.ts'
import { seedOrganisation } from './organisation.ts'
import { seedPlatformAccounts } from './platform-accounts.ts'
import { seedPublishTasks } from './publish-tasks.ts'
import { seedPublishingSources } from './publishing-sources.ts'
import { seedTraining } from './training.ts'
import { seedVideos } from './videos.ts'
import { seedWebsiteGrowth } from './website-growth.ts'
import { seedWebsiteProducts, seedWebsiteVideos } from './website-showcase.ts'
import { seedWebsite } from './website.ts'
import { seedWordLibrary } from './word-library.ts'

/** The demo: "示例净水", a small maker of water purifiers, with everybody around it. */
export function seedDemo(store: Store): void {
  seedAccounts(store)
  seedOrganisation(store)
  seedFleet(store)
  seedAlbum(store)
  seedVideos(store)
  seedBrandProfile(store)
  seedKeywords(store)
  seedWordLibrary(store)
  seedKnowledge(store)
  seedCommands(store)
  seedArticles(store)
  seedGenerationRequests(store)
  seedImageText(store)
  seedDouyinShares(store)
  seedPlatformAccounts(store)
  seedPublishingSources(store)
  seedApiKeys(store)
  seedPublishTasks(store)
  seedMonitoring(store)
  seedEndedEvaluations(store)
  seedUnansweredJobs(store)
  seedTraining(store)
  seedOptimization(store)
  seedLedger(store)
  seedMediaCatalogue(store)
  seedMediaOrders(store)
  seedDomainRequests(store)
  seedWebsiteProducts(store)
  seedWebsiteVideos(store)
  seedWebsite(store)
  seedWebsiteGrowth(store)
  seedLogs(store)
}
