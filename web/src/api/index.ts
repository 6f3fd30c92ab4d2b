import { accounts } from './accounts.ts'
import { album } from './album.ts'
import { apiKeys } from './api-keys.ts'
import { articleGeneration } from './article-generation.ts'
import { articles } from './articles.ts'
import { brand } from './brand.ts'
import { commands } from './commands.ts'
import { dashboard } from './dashboard.ts'
import { desktopSources } from './desktop-sources.ts'
import { domains } from './domains.ts'
import { douyinShares } from './douyin-shares.ts'
import { evaluations } from './evaluations.ts'
import { funds } from './funds.ts'
import { imageText } from './image-text.ts'
import { keywords } from './keywords.ts'
import { knowledge } from './knowledge.ts'
import { loginGroups } from './login-groups.ts'
import { logs } from './logs.ts'
import { managedAccounts } from './managed-accounts.ts'
import { monitorSources } from './monitor-sources.ts'
import { monitorTraining } from './monitor-training.ts'
import { monitor } from './monitor.ts'
import { optimization } from './optimization.ts'
import { platformAccounts } from './platform-accounts.ts'
import { publishTasks } from './publish-tasks.ts'
import { publishing } from './publishing.ts'
import { queryPlans } from './query-plans.ts'
import { settings } from './settings.ts'
import { signIn } from './sign-in.ts'
import { storedImages } from './stored-images.ts'
import { videos } from './videos.ts'
import { websitePromotion } from './website-promotion.ts'
import { websiteTasks } from './website-tasks.ts'
import { website } from './website.ts'
import { wordLibrary } from './word-library.ts'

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
