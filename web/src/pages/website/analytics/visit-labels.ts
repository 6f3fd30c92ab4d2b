export const VISITOR_KINDS = new Map([
  ['human', '人工访问'],
  ['ai_crawler', 'AI爬虫'],
  ['crawler', '普通爬虫'],
])

const SOURCES = new Map([
  ['search', '搜索来源'],
  ['ai_referral', 'AI来源'],
  ['referral', '外部来源'],
  ['internal', '站内访问'],
])

const PAGES = new Map([
  ['home', '首页'],
  ['news', '企业动态'],
  ['product', '产品页'],
  ['about', '企业简介'],
  ['article', '文章页'],
  ['page', '官网设计页面'],
])

export const visitorKindLabel = (code: string) => VISITOR_KINDS.get(code) ?? '人工访问'
export const visitSourceLabel = (code: string) => SOURCES.get(code) ?? '直接访问'
export const visitPageLabel = (code: string) => PAGES.get(code) ?? (code || '页面')

/** The same in the chart and in the list of visits. */
export function visitorColor(code: string): string {
  if (code === 'human') return 'var(--chart-1)'
  return code === 'ai_crawler' ? 'var(--chart-2)' : 'var(--chart-axis)'
}
