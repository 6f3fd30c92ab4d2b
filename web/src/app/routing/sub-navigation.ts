/*
 * Supplies the links that unfold below a sidebar entry and tells which of them matches the current
 * address. The lists are keyed by the path of the parent entry, so a key has to equal the `to` of
 * an entry in `menus.ts`. Some links are pages of their own, others are tabs of one page told
 * apart by the query, and the matching handles both.
 */
import type { Role } from '../../contracts/accounts/user-record.ts'
import type { IconName } from '../../ui/Icon.tsx'

export interface SubEntry {
  /** A path, possibly with the query that selects a tab of its page. */
  to: string
  label: string
  icon: IconName
}

/** What unfolds below an entry of the sidebar, by the entry's path. */
const SUB_NAVIGATION: Partial<Record<string, readonly SubEntry[]>> = {
  '/brand-keywords': [
    { to: '/brand-keywords', label: '行业关键词', icon: 'tag' },
    { to: '/brand-keywords/questions', label: '提问词列表', icon: 'file-question' },
    { to: '/brand-keywords/prefixes', label: '前置修饰词', icon: 'folder-plus' },
    { to: '/brand-keywords/suffixes', label: '后缀修饰词', icon: 'folder-plus' },
  ],
  '/generation': [
    { to: '/generation', label: 'AI 写文章', icon: 'sparkles' },
    { to: '/generation/articles', label: '文章列表', icon: 'file-text' },
    { to: '/generation/image-text', label: '图文创作', icon: 'image' },
    { to: '/generation/image-text/works', label: '图文作品', icon: 'layers' },
  ],
  '/website': [
    { to: '/website', label: '官网概览', icon: 'globe' },
    { to: '/website?tab=design', label: 'AI设计与发布', icon: 'sparkles' },
    { to: '/website?tab=categories', label: '产品与服务', icon: 'layers' },
    { to: '/website?tab=banners', label: '轮播与素材', icon: 'image' },
    { to: '/website?tab=tasks', label: '定时生文', icon: 'clock' },
    { to: '/website?tab=analytics', label: '推广与统计', icon: 'chart-column' },
  ],
  '/monitor': [
    { to: '/monitor', label: '监控看板', icon: 'monitor' },
    { to: '/monitor/plans', label: '查询计划', icon: 'clock' },
    { to: '/competitors', label: '竞品库', icon: 'users' },
    { to: '/citation-sources', label: 'AI 引用源', icon: 'link-2' },
  ],
  '/publishing': [
    { to: '/publishing', label: '文章发布', icon: 'file-text' },
    { to: '/publishing/scheduled', label: '已排期', icon: 'clock' },
    { to: '/publishing/calendar', label: '排期日历', icon: 'calendar' },
    { to: '/publishing/plans', label: '分组与周期发布', icon: 'calendar-clock' },
    { to: '/publishing/records', label: '发布记录', icon: 'scroll-text' },
  ],
  '/official-media': [
    { to: '/official-media/news', label: '新闻媒体', icon: 'newspaper' },
    { to: '/official-media/wemedia', label: '自媒体', icon: 'radio' },
    { to: '/official-media/overseas', label: '海外媒体', icon: 'tv' },
    { to: '/official-media/progress', label: '投稿记录', icon: 'activity' },
  ],
  '/system-config': [
    { to: '/system-config/prompts', label: '指令元提示词', icon: 'terminal' },
    { to: '/system-config/media-api', label: '媒体 API', icon: 'key-round' },
    { to: '/system-config/douyin', label: '抖音开放平台', icon: 'qr-code' },
  ],
}

/**
 * The role matters for "/monitor" alone; other lists go by path, so it is up to the caller to ask
 * just for entries that the role has.
 */
export function subNavigation(role: Role, entryPath: string): readonly SubEntry[] {
  // A client's monitoring page runs on this computer and has no pages beside it.
  if (entryPath === '/monitor' && role !== 'user') return []
  // An entry without a list has nothing to unfold.
  return SUB_NAVIGATION[entryPath] ?? []
}

/** Whether a sub-entry stands for the page, and the tab of it, that is shown. */
export function isCurrentSubEntry(to: string, pathname: string, search: string): boolean {
  // "/website?tab=design" gives "/website" and "tab=design"; without a question mark `query` is
  // undefined.
  const [path, query] = to.split('?')
  // Compared whole, not by prefix. Otherwise "/generation" would be current on
  // "/generation/articles" as well, and two links would light up together.
  if (path !== pathname) return false
  const shown = new URLSearchParams(search)
  // A link without a query stands for the page's first tab: "/website" is current at "?page=2" but
  // not at "?tab=design". At a tab that has no link, such as "?tab=links", none is current.
  if (query === undefined) return !shown.has('tab')
  // Parameters that the link doesn't name are ignored, so "?tab=design&page=2" still matches
  // "?tab=design".
  return [...new URLSearchParams(query)].every(([name, value]) => shown.get(name) === value)
}
