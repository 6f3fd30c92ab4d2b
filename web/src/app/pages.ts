import { lazyPage } from './routing/lazy-page.ts'

export const WorkspaceRoute = lazyPage(
  () => import('./workspace/WorkspaceRoute.tsx'),
  'WorkspaceRoute',
)
export const StudioShell = lazyPage(() => import('./studio/StudioLayout.tsx'), 'StudioShell')

export const PublishingPage = lazyPage(
  () => import('../pages/publishing/PublishingPage.tsx'),
  'PublishingPage',
)

export const PublicMonitorReportPage = lazyPage(
  () => import('../pages/monitoring/report/PublicMonitorReportPage.tsx'),
  'PublicMonitorReportPage',
)
export const PublicBrandEvaluationPage = lazyPage(
  () => import('../pages/monitoring/evaluation/PublicBrandEvaluationPage.tsx'),
  'PublicBrandEvaluationPage',
)
export const MonitorPage = lazyPage(
  () => import('../pages/monitoring/MonitorPage.tsx'),
  'MonitorPage',
)
export const MonitorMonthlyPage = lazyPage(
  () => import('../pages/monitoring/monthly/MonitorMonthlyPage.tsx'),
  'MonitorMonthlyPage',
)
export const MonitorTrainingPage = lazyPage(
  () => import('../pages/monitoring/training/MonitorTrainingPage.tsx'),
  'MonitorTrainingPage',
)
export const BrandEvaluationListPage = lazyPage(
  () => import('../pages/monitoring/evaluation/BrandEvaluationListPage.tsx'),
  'BrandEvaluationListPage',
)
export const BrandEvaluationDetailPage = lazyPage(
  () => import('../pages/monitoring/evaluation/BrandEvaluationDetailPage.tsx'),
  'BrandEvaluationDetailPage',
)
export const MonitorPlansPage = lazyPage(
  () => import('../pages/monitoring/plans/MonitorPlansPage.tsx'),
  'MonitorPlansPage',
)
export const MonitorDetailPage = lazyPage(
  () => import('../pages/monitoring/report/MonitorDetailPage.tsx'),
  'MonitorDetailPage',
)
export const CompetitorsPage = lazyPage(
  () => import('../pages/monitoring/sources/CompetitorsPage.tsx'),
  'CompetitorsPage',
)
export const CitationsPage = lazyPage(
  () => import('../pages/monitoring/sources/CitationsPage.tsx'),
  'CitationsPage',
)

export const CommandPage = lazyPage(
  () => import('../pages/content/commands/CommandPage.tsx'),
  'CommandPage',
)
export const GenerationPage = lazyPage(
  () => import('../pages/content/generation/GenerationPage.tsx'),
  'GenerationPage',
)
export const ArticlesPage = lazyPage(
  () => import('../pages/content/catalogue/ArticlesPage.tsx'),
  'ArticlesPage',
)
export const ManualArticlePage = lazyPage(
  () => import('../pages/content/articles/manual/ManualArticlePage.tsx'),
  'ManualArticlePage',
)
export const TopicCreationPage = lazyPage(
  () => import('../pages/content/topics/TopicCreationPage.tsx'),
  'TopicCreationPage',
)
export const ImageTextCreatePage = lazyPage(
  () => import('../pages/content/image-text/ImageTextCreatePage.tsx'),
  'ImageTextCreatePage',
)
export const ImageTextWorksPage = lazyPage(
  () => import('../pages/content/image-text/ImageTextWorksPage.tsx'),
  'ImageTextWorksPage',
)
export const ImageTextWorkDetailPage = lazyPage(
  () => import('../pages/content/image-text/ImageTextWorkDetailPage.tsx'),
  'ImageTextWorkDetailPage',
)
export const ArticleDetailPage = lazyPage(
  () => import('../pages/content/articles/detail/ArticleDetailPage.tsx'),
  'ArticleDetailPage',
)

export const DashboardPage = lazyPage(
  () => import('../pages/brand/dashboard/DashboardPage.tsx'),
  'DashboardPage',
)
export const BrandProfilePage = lazyPage(
  () => import('../pages/brand/profile/BrandProfilePage.tsx'),
  'BrandProfilePage',
)
export const KeywordsPage = lazyPage(
  () => import('../pages/brand/keywords/KeywordsPage.tsx'),
  'KeywordsPage',
)
export const KeywordAddPage = lazyPage(
  () => import('../pages/brand/keywords/KeywordAddPage.tsx'),
  'KeywordAddPage',
)
export const QuestionsPage = lazyPage(
  () => import('../pages/brand/questions/QuestionsPage.tsx'),
  'QuestionsPage',
)
export const AffixPage = lazyPage(() => import('../pages/brand/affixes/AffixPage.tsx'), 'AffixPage')
export const KeywordGeneratePage = lazyPage(
  () => import('../pages/brand/question-generation/KeywordGeneratePage.tsx'),
  'KeywordGeneratePage',
)
export const KeywordDetailPage = lazyPage(
  () => import('../pages/brand/keyword-detail/KeywordDetailPage.tsx'),
  'KeywordDetailPage',
)
export const KnowledgePage = lazyPage(
  () => import('../pages/brand/knowledge/KnowledgePage.tsx'),
  'KnowledgePage',
)
export const KnowledgeAddPage = lazyPage(
  () => import('../pages/brand/knowledge-editor/KnowledgeAddPage.tsx'),
  'KnowledgeAddPage',
)

export const AlbumPage = lazyPage(() => import('../pages/media/AlbumPage.tsx'), 'AlbumPage')
export const VideoLibraryPage = lazyPage(
  () => import('../pages/media/VideoLibraryPage.tsx'),
  'VideoLibraryPage',
)
export const PlatformAccountsPage = lazyPage(
  () => import('../pages/media/platform-accounts/PlatformAccountsPage.tsx'),
  'PlatformAccountsPage',
)
export const DouyinShareSettingsPage = lazyPage(
  () => import('../pages/media/DouyinShareSettingsPage.tsx'),
  'DouyinShareSettingsPage',
)

export const WebsitePage = lazyPage(() => import('../pages/website/WebsitePage.tsx'), 'WebsitePage')
export const SitePage = lazyPage(() => import('../pages/website/SitePage.tsx'), 'SitePage')
export const WebsitePreviewPage = lazyPage(
  () => import('../pages/website/preview/WebsitePreviewPage.tsx'),
  'WebsitePreviewPage',
)
export const DomainAdminPage = lazyPage(
  () => import('../pages/website/DomainAdminPage.tsx'),
  'DomainAdminPage',
)

export const AgentManagementPage = lazyPage(
  () => import('../pages/accounts/agents/AgentManagementPage.tsx'),
  'AgentManagementPage',
)
export const ProfilePage = lazyPage(
  () => import('../pages/accounts/ProfilePage.tsx'),
  'ProfilePage',
)
export const UserManagementPage = lazyPage(
  () => import('../pages/accounts/managed/UserManagementPage.tsx'),
  'UserManagementPage',
)
export const PartnerManagementPage = lazyPage(
  () => import('../pages/accounts/managed/UserManagementPage.tsx'),
  'PartnerManagementPage',
)
export const AccountCenterPage = lazyPage(
  () => import('../pages/accounts/centre/AccountCenterPage.tsx'),
  'AccountCenterPage',
)

export const CreditsPage = lazyPage(() => import('../pages/funds/CreditsPage.tsx'), 'CreditsPage')
export const MediaBalancePage = lazyPage(
  () => import('../pages/funds/MediaBalancePage.tsx'),
  'MediaBalancePage',
)
export const OfficialMediaPlacement = lazyPage(
  () => import('../pages/funds/OfficialMediaPlacement.tsx'),
  'OfficialMediaPlacement',
)
export const OfficialMediaAdminPage = lazyPage(
  () => import('../pages/funds/OfficialMediaAdminPage.tsx'),
  'OfficialMediaAdminPage',
)
export const OfficialMediaApiSettings = lazyPage(
  () => import('../pages/funds/OfficialMediaApiSettings.tsx'),
  'OfficialMediaApiSettings',
)

export const SettingsPage = lazyPage(
  () => import('../pages/settings/SettingsPage.tsx'),
  'SettingsPage',
)
export const LogsPage = lazyPage(() => import('../pages/settings/logs/LogsPage.tsx'), 'LogsPage')
export const ArticleApiSettingsPage = lazyPage(
  () => import('../pages/settings/ArticleApiSettingsPage.tsx'),
  'ArticleApiSettingsPage',
)
export const SystemConfigPage = lazyPage(
  () => import('../pages/settings/SystemConfigPage.tsx'),
  'SystemConfigPage',
)
export const UserGuidePage = lazyPage(
  () => import('../pages/settings/UserGuidePage.tsx'),
  'default',
)
