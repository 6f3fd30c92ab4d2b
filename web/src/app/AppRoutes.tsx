/*
 * Turns the address into a page. Sign-in, the public site, the shared reports and the studio have
 * routes of their own, while the console's pages are nested in a route without a path, whose
 * element puts `RequireSession` around the workspace. Small helpers at the end supply what a plain
 * route element can't: a fresh mount for each item, a redirect, a choice by role. What matches
 * nothing goes to `FallbackRedirect`, which reads the stored user, as `HomeRoute` does.
 */
import { Fragment, Suspense, type ReactNode } from 'react'
import { Navigate, Route, Routes, useParams } from 'react-router'
import { landingRoute } from '../contracts/accounts/user-record.ts'
import { getSessionUser } from '../session/session-store.ts'
import { PageLoading } from './routing/PageLoading.tsx'
import * as Page from './pages.ts'
import { RequireSession } from './routing/RequireSession.tsx'
import { LoginPage } from './sign-in/LoginPage.tsx'

/**
 * Every path of the console. Which role may open what is decided in `access.ts`. Routes that show the
 * same page in two kinds give it a key, or the state of one would live on in the other.
 */
export function AppRoutes() {
  // React Router ranks routes by how specific they are, not by their order here:
  // `/brand-keywords/add` goes to the add page although `/brand-keywords/:id` matches it too. A
  // new fixed segment beside a parameter therefore takes that word away from the possible ids. A
  // page that suspends without a nearer boundary shows `PageLoading` in place of the whole route
  // tree.
  return (
    <Suspense fallback={<PageLoading />}>
      <Routes>
        <Route path="/login" element={<LoginPage />} />
        <Route path="/site/:userId" element={<Page.SitePage />} />
        <Route path="/share/monitor/:token" element={<Page.PublicMonitorReportPage />} />
        <Route path="/share/brand-evaluation/:token" element={<Page.PublicBrandEvaluationPage />} />
        <Route path="/studio" element={<Page.StudioShell />}>
          <Route index element={<Page.ImageTextCreatePage studio />} />
          <Route path="works" element={<Page.ImageTextWorksPage studio />} />
          <Route path="works/:workId" element={<Page.ImageTextWorkDetailPage studio />} />
        </Route>

        <Route element={<GuardedWorkspace />}>
          <Route path="/" element={<HomeRoute />} />
          <Route path="/profile" element={<Page.ProfilePage />} />
          <Route path="/brand-profile" element={<Page.BrandProfilePage />} />
          <Route path="/settings" element={<Page.SettingsPage />} />
          <Route path="/guide" element={<Page.UserGuidePage />} />
          <Route path="/brand-keywords" element={<Page.KeywordsPage />} />
          <Route path="/brand-keywords/add" element={<Page.KeywordAddPage />} />
          <Route path="/brand-keywords/questions" element={<Page.QuestionsPage />} />
          <Route
            path="/brand-keywords/prefixes"
            element={<Page.AffixPage key="prefix" kind="prefix" />}
          />
          <Route
            path="/brand-keywords/suffixes"
            element={<Page.AffixPage key="suffix" kind="suffix" />}
          />
          <Route
            path="/brand-keywords/:id/generate"
            element={keyed(<Page.KeywordGeneratePage />)}
          />
          <Route path="/brand-keywords/:id" element={keyed(<Page.KeywordDetailPage />)} />
          <Route path="/brand-knowledge" element={<Page.KnowledgePage />} />
          <Route path="/brand-knowledge/add" element={<Page.KnowledgeAddPage />} />
          <Route path="/enterprise-album" element={<Page.AlbumPage />} />
          <Route path="/enterprise-videos" element={<Page.VideoLibraryPage />} />
          <Route path="/command" element={<Page.CommandPage />} />
          <Route path="/command/text-gen" element={<Page.CommandPage />} />
          <Route path="/command/prompt-gen" element={redirect('/command/text-gen')} />
          <Route path="/generation" element={<Page.GenerationPage />} />
          <Route path="/generation/articles" element={<Page.ArticlesPage />} />
          <Route path="/generation/manual" element={<Page.ManualArticlePage />} />
          <Route path="/generation/topics" element={<Page.TopicCreationPage />} />
          <Route path="/generation/image-text" element={<Page.ImageTextCreatePage />} />
          <Route path="/generation/image-text/works" element={<Page.ImageTextWorksPage />} />
          <Route
            path="/generation/image-text/works/:workId"
            element={<Page.ImageTextWorkDetailPage />}
          />
          <Route path="/generation/:id" element={keyed(<Page.ArticleDetailPage />)} />
          <Route path="/content-preview/:id" element={keyed(<Page.ArticleDetailPage />)} />
          <Route path="/website" element={<Page.WebsitePage />} />
          <Route path="/website/preview" element={<Page.WebsitePreviewPage />} />
          <Route path="/monitor" element={<Page.MonitorPage />} />
          <Route path="/monitor/monthly" element={<Page.MonitorMonthlyPage />} />
          <Route path="/monitor/training" element={<Page.MonitorTrainingPage />} />
          <Route path="/monitor/evaluation" element={<Page.BrandEvaluationListPage />} />
          <Route
            path="/monitor/evaluation/:id"
            element={keyed(<Page.BrandEvaluationDetailPage />)}
          />
          <Route path="/monitor/plans" element={<Page.MonitorPlansPage />} />
          <Route path="/monitor/:taskId" element={keyed(<Page.MonitorDetailPage />)} />
          <Route path="/credits" element={<Page.CreditsPage />} />
          <Route path="/competitors" element={<Page.CompetitorsPage />} />
          <Route path="/citation-sources" element={<Page.CitationsPage />} />
          <Route path="/operation-logs" element={<Page.LogsPage key="op" kind="op" />} />
          <Route path="/error-logs" element={<Page.LogsPage key="err" kind="err" />} />
          <Route path="/official-media" element={redirect('/official-media/news')} />
          <Route
            path="/official-media/progress"
            element={<Page.OfficialMediaPlacement view="progress" />}
          />
          <Route path="/official-media/:category" element={<Page.OfficialMediaPlacement />} />
          <Route path="/media-balance" element={<Page.MediaBalancePage />} />
          <Route path="/official-media-management" element={<Page.OfficialMediaAdminPage />} />
          <Route path="/platform-accounts" element={<Page.PlatformAccountsPage />} />
          <Route path="/article-api-settings" element={<Page.ArticleApiSettingsPage />} />
          <Route path="/publishing" element={<Page.PublishingPage />} />
          <Route path="/publishing/:cat" element={<Page.PublishingPage />} />
          <Route path="/user-management" element={<Page.UserManagementPage />} />
          <Route path="/account-management" element={<Page.AccountCenterPage />} />
          <Route path="/partner-management" element={<Page.PartnerManagementPage />} />
          <Route path="/agent-management" element={redirect('/')} />
          <Route path="/domain-requests" element={<Page.DomainAdminPage />} />
          <Route path="/system-config" element={redirect('/system-config/prompts')} />
          <Route path="/system-config/prompts" element={<Page.SystemConfigPage />} />
          <Route path="/system-config/media-api" element={<Page.OfficialMediaApiSettings />} />
          <Route path="/system-config/douyin" element={<Page.DouyinShareSettingsPage />} />
        </Route>

        <Route path="*" element={<FallbackRedirect />} />
      </Routes>
    </Suspense>
  )
}

/**
 * For routes whose address names an item. The wrapper has to be a component of its own, since
 * `useParams` only sees the parameters when called below the matched route.
 */
const keyed = (page: ReactNode) => <KeyedRoute>{page}</KeyedRoute>
/**
 * `replace` swaps the history entry. Without it, Back from `/system-config/prompts` would return
 * to `/system-config` and be sent forward again.
 */
const redirect = (to: string) => <Navigate to={to} replace />

/** Mounts the page afresh for another item, so that no state of one leaks into the next. */
function KeyedRoute({ children }: { children: ReactNode }) {
  // Only these two parameter names are read. A route that calls its parameter something else would
  // get the same empty key for all its items, and wrapping it would change nothing.
  const { id, taskId } = useParams()
  // Going from `/brand-keywords/k1` to `/brand-keywords/k2` keeps the same route and element type,
  // so React would reuse the page with its state. The key changes from "k1" to "k2", which
  // unmounts the old page and mounts a new one.
  return <Fragment key={id ?? taskId ?? ''}>{children}</Fragment>
}

/**
 * As the element of a route without a path it adds nothing to the address and is shared by all the
 * routes nested in it. `RequireSession` receives the whole workspace as its child, so it decides
 * whether `WorkspaceRoute` is rendered at all. A page that needs a session belongs inside this
 * route; one placed beside it isn't covered by this check.
 */
function GuardedWorkspace() {
  return (
    <RequireSession>
      <Page.WorkspaceRoute />
    </RequireSession>
  )
}

/**
 * One address, two pages: the role "platform" gets the agent management, any other role the
 * dashboard, as does a missing user. `/agent-management` redirects to `/` and so ends here too.
 * The role is read while rendering and this component doesn't subscribe to it, so a changed user
 * shows at the next render.
 */
function HomeRoute() {
  return getSessionUser()?.role === 'platform' ? (
    <Page.AgentManagementPage />
  ) : (
    <Page.DashboardPage />
  )
}

/**
 * The route `*` ranks lowest, so this is reached only when no other path matches. A signed-in user
 * goes to the landing page of the role, anyone else to `/login`. Whatever `landingRoute` returns
 * must itself be a path listed above, or the redirect would lead straight back here.
 */
function FallbackRedirect() {
  const user = getSessionUser()
  return redirect(user ? landingRoute(user.role) : '/login')
}
