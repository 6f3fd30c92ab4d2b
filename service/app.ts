import { Hono } from 'hono'
import { answerForAbsentDesktop } from './absent-desktop.ts'
import { ControlChannel } from './control-channel.ts'
import * as accessChecks from './families/publishing/access-checks.ts'
import * as accountUpkeep from './families/accounts/account-upkeep.ts'
import * as assistancePolicy from './families/fleet/assistance-policy.ts'
import * as fleet from './families/fleet/fleet.ts'
import * as loginGroups from './families/accounts/login-groups.ts'
import * as modelSettings from './families/settings/model-settings.ts'
import * as apiKeys from './families/settings/api-keys.ts'
import * as storageSettings from './families/settings/storage-settings.ts'
import * as aiAssist from './families/desktop/ai-assist.ts'
import * as album from './families/media/album.ts'
import * as albumDescriptions from './families/media/album-descriptions.ts'
import * as albumImages from './families/media/album-images.ts'
import * as articleDrafts from './families/content/article-drafts.ts'
import * as articleRelease from './families/content/article-release.ts'
import * as metaPrompts from './families/content/meta-prompts.ts'
import * as articleGeneration from './families/content/article-generation.ts'
import * as articles from './families/content/articles.ts'
import * as brandEvaluations from './families/monitoring/brand-evaluations.ts'
import * as brandProfile from './families/brand/brand-profile.ts'
import * as commands from './families/content/commands.ts'
import * as creditCosts from './families/funds/credit-costs.ts'
import * as dashboard from './families/brand/dashboard.ts'
import * as desktopArticles from './families/desktop/desktop-articles.ts'
import * as desktopDashboard from './families/desktop/desktop-dashboard.ts'
import * as desktopSources from './families/desktop/desktop-sources.ts'
import * as desktopUpdates from './families/desktop/desktop-updates.ts'
import * as deviceActivity from './families/desktop/device-activity.ts'
import * as douyinShares from './families/publishing/douyin-shares.ts'
import * as douyinVideos from './families/publishing/douyin-videos.ts'
import * as errorLogs from './families/desktop/error-logs.ts'
import * as imageText from './families/content/image-text.ts'
import * as keywords from './families/brand/keywords.ts'
import * as knowledge from './families/brand/knowledge.ts'
import * as managedAccounts from './families/accounts/managed-accounts.ts'
import * as monitor from './families/monitoring/monitor.ts'
import * as monitorControl from './families/monitoring/monitor-control.ts'
import * as monitorClaims from './families/monitoring/monitor-claims.ts'
import * as monitorReturns from './families/monitoring/monitor-returns.ts'
import * as monitorSchedules from './families/monitoring/monitor-schedules.ts'
import * as monitorOrders from './families/monitoring/monitor-orders.ts'
import * as operationLogs from './families/accounts/operation-logs.ts'
import * as optimization from './families/monitoring/optimization.ts'
import * as platformAccounts from './families/publishing/platform-accounts.ts'
import * as platformBrand from './families/accounts/platform-brand.ts'
import * as publishAttempts from './families/publishing/publish-attempts.ts'
import * as publishClaims from './families/publishing/publish-claims.ts'
import * as publishCreation from './families/publishing/publish-creation.ts'
import * as publishRechecks from './families/publishing/publish-rechecks.ts'
import * as publishPlanning from './families/publishing/publish-planning.ts'
import * as publishSchedule from './families/publishing/publish-schedule.ts'
import * as publishTaskActions from './families/publishing/publish-task-actions.ts'
import * as publishTasks from './families/publishing/publish-tasks.ts'
import * as answerSources from './families/insights/answer-sources.ts'
import * as engineLogins from './families/insights/engine-logins.ts'
import * as monthlyReport from './families/insights/monthly-report.ts'
import * as optimizationPlans from './families/insights/optimization-plans.ts'
import * as retests from './families/insights/retests.ts'
import * as queryPlans from './families/monitoring/query-plans.ts'
import * as questionGeneration from './families/brand/question-generation.ts'
import * as reportShares from './families/monitoring/report-shares.ts'
import * as scriptPacks from './families/desktop/script-packs.ts'
import * as signIn from './families/accounts/sign-in.ts'
import * as trainingRuns from './families/training/training-runs.ts'
import * as trainingTasks from './families/training/training-tasks.ts'
import * as uploads from './families/media/uploads.ts'
import * as videos from './families/media/videos.ts'
import * as videoUploads from './families/media/video-uploads.ts'
import * as batchMarkup from './families/official-media/batch-markup.ts'
import * as catalogueImport from './families/official-media/catalogue-import.ts'
import * as mediaCatalogue from './families/official-media/media-catalogue.ts'
import * as mediaOrders from './families/official-media/media-orders.ts'
import * as mediaQuotes from './families/official-media/media-quotes.ts'
import * as supplierSettings from './families/official-media/supplier-settings.ts'
import * as wallets from './families/funds/wallets.ts'
import * as articleTasks from './families/website/article-tasks.ts'
import * as domainRequests from './families/website/domain-requests.ts'
import * as products from './families/website/products.ts'
import * as promotion from './families/website/promotion.ts'
import * as siteVideos from './families/website/site-videos.ts'
import * as visits from './families/website/visits.ts'
import * as websiteDesign from './families/website/website-design.ts'
import * as websiteGeneration from './families/website/website-generation.ts'
import * as websitePublishing from './families/website/website-publishing.ts'
import * as websiteLists from './families/website/website-lists.ts'
import * as websiteStatus from './families/website/website-status.ts'
import * as wordLibrary from './families/brand/word-library.ts'
import { traceRequests } from './families/fleet/request-trace.ts'
import { logWrites } from './families/settings/write-log.ts'
import { Faults } from './faults.ts'
import { Refusal, type ServiceEnv } from './http.ts'
import { idempotency } from './idempotency.ts'
import { continuePaidRequests } from './families/funds/paid-requests.ts'
import { followSupplier } from './families/official-media/order-life.ts'
import { expirePublishLeases } from './families/publishing/publish-leases.ts'
import { expireMonitorRuns } from './families/monitoring/monitor-runs.ts'
import { seedDemo } from './seed/demo.ts'
import { authentication } from './sessions.ts'
import { Store } from './store.ts'

/** One line for each family of routes below /api. */
const FAMILIES = [
  accessChecks,
  accountUpkeep,
  aiAssist,
  album,
  albumDescriptions,
  albumImages,
  apiKeys,
  articleDrafts,
  answerSources,
  articleGeneration,
  articleRelease,
  articles,
  articleTasks,
  batchMarkup,
  assistancePolicy,
  brandEvaluations,
  brandProfile,
  catalogueImport,
  commands,
  creditCosts,
  dashboard,
  desktopArticles,
  desktopDashboard,
  desktopSources,
  desktopUpdates,
  deviceActivity,
  domainRequests,
  douyinShares,
  douyinVideos,
  engineLogins,
  errorLogs,
  fleet,
  imageText,
  keywords,
  knowledge,
  loginGroups,
  managedAccounts,
  mediaCatalogue,
  mediaOrders,
  mediaQuotes,
  metaPrompts,
  modelSettings,
  monitor,
  monitorClaims,
  monitorControl,
  monitorReturns,
  monitorSchedules,
  monthlyReport,
  monitorOrders,
  operationLogs,
  optimization,
  optimizationPlans,
  platformAccounts,
  platformBrand,
  products,
  promotion,
  publishAttempts,
  publishClaims,
  publishCreation,
  publishRechecks,
  publishPlanning,
  publishSchedule,
  publishTaskActions,
  publishTasks,
  queryPlans,
  questionGeneration,
  reportShares,
  retests,
  scriptPacks,
  signIn,
  siteVideos,
  storageSettings,
  supplierSettings,
  trainingTasks,
  trainingRuns,
  videos,
  videoUploads,
  visits,
  wallets,
  websiteDesign,
  websiteGeneration,
  websiteLists,
  websitePublishing,
  websiteStatus,
  wordLibrary,
]

export interface DemoServiceOptions {
  /** The service's time in milliseconds since 1970. */
  clock?: () => number
  /** Fills the new store; the demo brand unless given. */
  seed?: (store: Store) => void
  /** Sees a copy of every request that arrives, also of those that then go wrong. */
  onRequest?: (request: Request) => void
}

export type DemoService = ReturnType<typeof createDemoService>

/**
 * The stand-in of the service, whole and in memory. It needs no server and nothing of Node: `fetch`
 * takes what the global one takes, so a test can put it in its place.
 */
export function createDemoService(options: DemoServiceOptions = {}) {
  const { clock, seed = seedDemo, onRequest } = options
  const store = new Store(clock)
  seed(store)
  const faults = new Faults()
  const control = new ControlChannel(store)

  const app = new Hono<ServiceEnv>()
  app.use('/api/*', async (_c, next) => {
    continuePaidRequests(store)
    followSupplier(store)
    expirePublishLeases(store)
    answerForAbsentDesktop(store)
    expireMonitorRuns(store)
    await next()
  })
  app.use('/api/*', authentication(store), traceRequests(store), idempotency(), logWrites(store))
  for (const family of FAMILIES) app.route('/api', family.routes(store, control))
  app.route('/downloads', desktopUpdates.downloads(store))
  app.route('/site', websitePublishing.publicSites(store))
  app.route('/uploads', uploads.routes(store))

  app.notFound(() => Response.json({ error: '接口不存在' }, { status: 404 }))
  app.onError((error) => {
    if (error instanceof Refusal) return Response.json(error.reply, { status: error.status })
    console.error(error)
    return Response.json({ error: '服务内部错误' }, { status: 500 })
  })

  return {
    store,
    faults,
    control,
    fetch: (input: Request | URL | string, init?: RequestInit): Promise<Response> => {
      const request = input instanceof Request && !init ? input : new Request(absolute(input), init)
      onRequest?.(request.clone())
      return faults.answer(request, async () => app.fetch(request))
    },
  }
}

function absolute(input: Request | URL | string): Request | URL {
  return input instanceof Request ? input : new URL(input, 'http://127.0.0.1:8787')
}
