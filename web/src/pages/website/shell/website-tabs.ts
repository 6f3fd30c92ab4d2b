import type { IconName } from '../../../ui/Icon.tsx'

interface WebsiteTab {
  key: string
  /** What the address calls the tab, if not its key. */
  query?: string
  label: string
  group: 'core' | 'content' | 'growth'
  icon: IconName
}

export const WEBSITE_TABS: readonly WebsiteTab[] = [
  { key: 'status', label: '概况与域名', group: 'core', icon: 'globe' },
  { key: 'design', label: 'AI设计与排版', group: 'core', icon: 'sparkles' },
  { key: 'about', label: '企业简介', group: 'content', icon: 'file-text' },
  { key: 'cats', query: 'categories', label: '产品管理', group: 'content', icon: 'layers' },
  { key: 'banners', label: 'Banner轮播', group: 'content', icon: 'tv' },
  { key: 'gallery', label: '企业风采', group: 'content', icon: 'image' },
  { key: 'videos', label: '视频展示', group: 'content', icon: 'play' },
  { key: 'links', label: '友情链接', group: 'content', icon: 'external-link' },
  { key: 'tasks', label: '定时生文', group: 'growth', icon: 'calendar-clock' },
  { key: 'promo', query: 'promotion', label: '网站推广', group: 'growth', icon: 'megaphone' },
  { key: 'analytics', label: '访问统计', group: 'growth', icon: 'chart-column' },
]

export function findTab(asked: string | null): WebsiteTab | undefined {
  const name = asked || 'status'
  return WEBSITE_TABS.find(({ key, query }) => name === key || name === query)
}

export function tabLink({ key, query = key }: WebsiteTab): string {
  return key === 'status' ? '/website' : `/website?tab=${query}`
}
