import { accounts } from './calls/accounts.ts'
import { album } from './calls/album.ts'
import { apiKeys } from './calls/api-keys.ts'
import { articleGeneration } from './calls/article-generation.ts'
import { articles } from './calls/articles.ts'
import { brand } from './calls/brand.ts'
import { commands } from './calls/commands.ts'
import { dashboard } from './calls/dashboard.ts'
import { desktopSources } from './calls/desktop-sources.ts'
import { domains } from './calls/domains.ts'
import { douyinShares } from './calls/douyin-shares.ts'
import { evaluations } from './calls/evaluations.ts'
import { funds } from './calls/funds.ts'
import { imageText } from './calls/image-text.ts'
import { keywords } from './calls/keywords.ts'
import { knowledge } from './calls/knowledge.ts'
import { loginGroups } from './calls/login-groups.ts'
import { logs } from './calls/logs.ts'
import { managedAccounts } from './calls/managed-accounts.ts'
import { monitorSources } from './calls/monitor-sources.ts'
import { monitorTraining } from './calls/monitor-training.ts'
import { monitor } from './calls/monitor.ts'
import { optimization } from './calls/optimization.ts'
import { platformAccounts } from './calls/platform-accounts.ts'
import { publishTasks } from './calls/publish-tasks.ts'
import { publishing } from './calls/publishing.ts'
import { queryPlans } from './calls/query-plans.ts'
import { settings } from './calls/settings.ts'
import { signIn } from './calls/sign-in.ts'
import { storedImages } from './stored-images.ts'
import { videos } from './calls/videos.ts'
import { websitePromotion } from './calls/website-promotion.ts'
import { websiteTasks } from './calls/website-tasks.ts'
import { website } from './calls/website.ts'
import { wordLibrary } from './calls/word-library.ts'

/** Every request that the console sends to the service, by name. Pages build no addresses. */
export const ConsoleApi = {
  ...accounts,
  ...album,
  ...apiKeys,
  ...articleGeneration,
  ...articles,
  ...brand,
  ...commands,
  ...dashboard,
  ...desktopSources,
  ...domains,
  ...douyinShares,
  ...evaluations,
  ...funds,
  ...imageText,
  ...keywords,
  ...knowledge,
  ...loginGroups,
  ...logs,
  ...managedAccounts,
  ...monitorSources,
  ...monitorTraining,
  ...monitor,
  ...optimization,
  ...platformAccounts,
  ...publishTasks,
  ...publishing,
  ...queryPlans,
  ...settings,
  ...signIn,
  ...storedImages,
  ...videos,
  ...websitePromotion,
  ...websiteTasks,
  ...website,
  ...wordLibrary,
}
