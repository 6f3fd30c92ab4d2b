import {
  parseArticleSyncSettings,
  parseMonitorSettings,
} from '../../contracts/settings/key-settings.ts'
import { call } from '../call.ts'

/** What a desktop client works with, and the API keys by which it may read it. */
export const desktopSources = {
  desktopDashboard: (articleKey?: string) => call('GET', '/desktop/dashboard', { articleKey }),

  /** The query is given as it stands in an address. */
  desktopArticles: (articleKey?: string, query?: string) =>
    call('GET', query ? `/desktop/articles?${query}` : '/desktop/articles', { articleKey }),

  desktopArticleSettings: (articleKey?: string) =>
    call('GET', '/desktop/article-settings', { articleKey }).then(parseArticleSyncSettings),
  saveArticleSettings: (key: string) =>
    call('PUT', '/desktop/article-settings', { body: { key } }).then(parseArticleSyncSettings),
  clearArticleSettings: () =>
    call('DELETE', '/desktop/article-settings').then(parseArticleSyncSettings),

  monitorSettings: () => call('GET', '/desktop/monitor-settings').then(parseMonitorSettings),
  saveMonitorSettings: (key: string) =>
    call('PUT', '/desktop/monitor-settings', { body: { key } }).then(parseMonitorSettings),
  clearMonitorSettings: () =>
    call('DELETE', '/desktop/monitor-settings').then(parseMonitorSettings),

  desktopMonitorList: (monitorApiKey: string) =>
    call('POST', '/desktop/monitor-tasks/list', { body: { monitorApiKey } }),
}
