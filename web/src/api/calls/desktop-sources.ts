import {
  parseArticleSyncSettings,
  parseMonitorSettings,
} from '../../contracts/settings/key-settings.ts'
import { call, write } from '../call.ts'

/** What a desktop client works with, and the API keys by which it may read it. */
export const desktopSources = {
  desktopDashboard: (articleKey?: string) => call('GET', '/desktop/dashboard', { articleKey }),

  /** The query is given as it stands in an address. */
  desktopArticles: (articleKey?: string, query?: string) =>
    call('GET', query ? `/desktop/articles?${query}` : '/desktop/articles', { articleKey }),

  desktopArticleSettings: (articleKey?: string) =>
    call('GET', '/desktop/article-settings', { articleKey }).then(parseArticleSyncSettings),
  saveArticleSettings: (key: string) =>
    write('PUT', '/desktop/article-settings', { body: { key } }, parseArticleSyncSettings),
  clearArticleSettings: () =>
    write('DELETE', '/desktop/article-settings', {}, parseArticleSyncSettings),

  monitorSettings: () => call('GET', '/desktop/monitor-settings').then(parseMonitorSettings),
  saveMonitorSettings: (key: string) =>
    write('PUT', '/desktop/monitor-settings', { body: { key } }, parseMonitorSettings),
  clearMonitorSettings: () =>
    write('DELETE', '/desktop/monitor-settings', {}, parseMonitorSettings),

  desktopMonitorList: (monitorApiKey: string) =>
    call('POST', '/desktop/monitor-tasks/list', { body: { monitorApiKey } }),
}
