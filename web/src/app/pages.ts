import { lazyPage } from './routing/lazy-page.ts'

export const LoginPage = lazyPage(() => import('./sign-in/LoginPage.tsx'), 'LoginPage')
export const StudioShell = lazyPage(() => import('./studio/StudioLayout.tsx'), 'StudioShell')

export const PublishingPage = lazyPage(
  () => import('../pages/publishing/PublishingPage.tsx'),
  'PublishingPage',
)

export const PublicMonitorReportPage = lazyPage(
  () => import('../pages/monitoring/PublicMonitorReportPage.tsx'),
  'PublicMonitorReportPage',
)
export const PublicBrandEvaluationPage = lazyPage(
  () => import('../pages/monitoring/PublicBrandEvaluationPage.tsx'),
  'PublicBrandEvaluationPage',
)
export const MonitorPage = lazyPage(
  () => import('../pages/monitoring/MonitorPage.tsx'),
  'MonitorPage',
)
export const MonitorMonthlyPage = lazyPage(
  () => import('../pages/monitoring/MonitorMonthlyPage.tsx'),
  'MonitorMonthlyPage',
)
export const MonitorTrainingPage = lazyPage(
  () => import('../pages/monitoring/MonitorTrainingPage.tsx'),
  'MonitorTrainingPage',
)
export const BrandEvaluationListPage = lazyPage(
  () => import('../pages/monitoring/BrandEvaluationListPage.tsx'),
  'BrandEvaluationListPage',
)
export const BrandEvaluationDetailPage = lazyPage(
  () => import('../pages/monitoring/BrandEvaluationDetailPage.tsx'),
  'BrandEvaluationDetailPage',
)
export const MonitorPlansPage = lazyPage(
  () => import('../pages/monitoring/MonitorPlansPage.tsx'),
  'MonitorPlansPage',
)
export const MonitorDetailPage = lazyPage(
  () => import('../pages/monitoring/MonitorDetailPage.tsx'),
  'MonitorDetailPage',
)
export const CompetitorsPage = lazyPage(
  () => import('../pages/monitoring/CompetitorsPage.tsx'),
  'CompetitorsPage',
)
export const CitationsPage = lazyPage(
  () => import('../pages/monitoring/CitationsPage.tsx'),
  'CitationsPage',
)

export const CommandPage = lazyPage(() => import('../pages/content/CommandPage.tsx'), 'CommandPage')
export const GenerationPage = lazyPage(
  () => import('../pages/content/GenerationPage.tsx'),
  'GenerationPage',
)
export const ArticlesPage = lazyPage(
  () => import('../pages/content/ArticlesPage.tsx'),
  'ArticlesPage',
)
export const ManualArticlePage = lazyPage(
  () => import('../pages/content/ManualArticlePage.tsx'),
  'ManualArticlePage',
)
export const TopicCreationPage = lazyPage(
  () => import('../pages/content/TopicCreationPage.tsx'),
  'TopicCreationPage',
)
export const ImageTextCreatePage = lazyPage(
  () => import('../pages/content/ImageTextCreatePage.tsx'),
  'ImageTextCreatePage',
)
export const ImageTextWorksPage = lazyPage(
  () => import('../pages/content/ImageTextWorksPage.tsx'),
  'ImageTextWorksPage',
)
export const ImageTextWorkDetailPage = lazyPage(
  () => import('../pages/content/ImageTextWorkDetailPage.tsx'),
  'ImageTextWorkDetailPage',
)
export const ArticleDetailPage = lazyPage(
  () => import('../pages/content/ArticleDetailPage.tsx'),
  'ArticleDetailPage',
)

export const DashboardPage = lazyPage(
  () => import('../pages/brand/DashboardPage.tsx'),
  'DashboardPage',
)
export const BrandProfilePage = lazyPage(
  () => import('../pages/brand/BrandSettingsPanel.tsx'),
  'BrandProfilePage',
)
export const KeywordsPage = lazyPage(
  () => import('../pages/brand/KeywordsPage.tsx'),
  'KeywordsPage',
)
export const KeywordAddPage = lazyPage(
  () => import('../pages/brand/KeywordAddPage.tsx'),
  'KeywordAddPage',
)
export const QuestionsPage = lazyPage(
  () => import('../pages/brand/QuestionsPage.tsx'),
  'QuestionsPage',
)
export const AffixPage = lazyPage(() => import('../pages/brand/AffixPage.tsx'), 'AffixPage')
export const KeywordGeneratePage = lazyPage(
  () => import('../pages/brand/KeywordGeneratePage.tsx'),
  'KeywordGeneratePage',
)
export const KeywordDetailPage = lazyPage(
  () => import('../pages/brand/keyword-detail/KeywordDetailPage.tsx'),
  'KeywordDetailPage',
)
export const KnowledgePage = lazyPage(
  () => import('../pages/brand/KnowledgePage.tsx'),
  'KnowledgePage',
)
export const KnowledgeAddPage = lazyPage(
  () => import('../pages/brand/KnowledgeAddPage.tsx'),
  'KnowledgeAddPage',
)

export const AlbumPage = lazyPage(() => import('../pages/media/AlbumPage.tsx'), 'AlbumPage')
export const VideoLibraryPage = lazyPage(
  () => import('../pages/media/VideoLibraryPage.tsx'),
  'VideoLibraryPage',
)
export const PlatformAccountsPage = lazyPage(
  () => import('../pages/media/PlatformAccountsPage.tsx'),
  'PlatformAccountsPage',
)
export const DouyinShareSettingsPage = lazyPage(
  () => import('../pages/media/DouyinShareSettingsPage.tsx'),
  'DouyinShareSettingsPage',
)

export const WebsitePage = lazyPage(() => import('../pages/website/WebsitePage.tsx'), 'WebsitePage')
export const SitePage = lazyPage(() => import('../pages/website/SitePage.tsx'), 'SitePage')
export const WebsitePreviewPage = lazyPage(
  () => import('../pages/website/SitePage.tsx'),
  'WebsitePreviewPage',
)
export const DomainAdminPage = lazyPage(
  () => import('../pages/website/DomainAdminPage.tsx'),
  'DomainAdminPage',
)

export const AgentManagementPage = lazyPage(
  () => import('../pages/accounts/AgentManagementPage.tsx'),
  'AgentManagementPage',
)
export const ProfilePage = lazyPage(
  () => import('../pages/accounts/ProfilePage.tsx'),
  'ProfilePage',
)
export const UserManagementPage = lazyPage(
  () => import('../pages/accounts/AdminAccountsPage.tsx'),
  'UserManagementPage',
)
export const PartnerManagementPage = lazyPage(
  () => import('../pages/accounts/AdminAccountsPage.tsx'),
  'PartnerManagementPage',
)
export const AccountCenterPage = lazyPage(
  () => import('../pages/accounts/AccountCenterPage.tsx'),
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
