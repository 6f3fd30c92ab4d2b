/*
 * Holds the sidebar tables of the roles and picks the entries that a given user sees. `access.ts`
 * goes through the same filtered list, so adding or hiding an entry here also opens or closes its
 * page and those below it, unless a rule there decides first. Labels and icons are derived from an
 * entry's path, which therefore serves as its key throughout.
 */
import type { Role } from '../../contracts/accounts/user-record.ts'
import type { IconName } from '../../ui/Icon.tsx'

/** One entry of the sidebar. The same tables decide what a role may open (`access.ts`). */
export interface MenuEntry {
  /**
   * Has to be lower case and without a trailing slash, because `canOpenPage` brings the requested
   * path into that form before comparing; "/Settings" would never match.
   */
  to: string
  label: string
  /** Heading of the group that the entry belongs to. */
  section?: string
  /** Roles that see the entry; without a list every role of its table does. */
  roles?: readonly Role[]
  /** Only for users who may place articles with official media. */
  officialMedia?: true
  /** Only for users who may not, so that they still find their earlier placements. */
  historyOnly?: true
}

/**
 * The two entries for official media exclude each other: `roleMenu` keeps "/official-media" when
 * the user's switch is on and "/official-media/progress" when it is off.
 */
const USER_MENU: readonly MenuEntry[] = [
  { to: '/', label: '仪表盘' },
  { to: '/brand-profile', label: '品牌与联系方式', section: '品牌资产' },
  { to: '/brand-knowledge', label: '品牌知识库', section: '品牌资产' },
  { to: '/enterprise-album', label: '企业相册', section: '品牌资产' },
  { to: '/enterprise-videos', label: '企业视频', section: '品牌资产' },
  { to: '/brand-keywords', label: '关键词与提问', section: '内容创作' },
  { to: '/command', label: '生文指令', section: '内容创作' },
  { to: '/generation', label: '内容创作', section: '内容创作' },
  { to: '/website', label: 'AI 官网', section: '官网与投放' },
  { to: '/official-media', label: '媒体投放', section: '官网与投放', officialMedia: true },
  {
    to: '/official-media/progress',
    label: '历史投稿记录',
    section: '官网与投放',
    historyOnly: true,
  },
  { to: '/monitor/evaluation', label: '品牌诊断评估', section: '监控与诊断' },
  { to: '/monitor', label: '监控', section: '监控与诊断' },
  { to: '/credits', label: '算力管理', section: '账户与系统' },
  { to: '/media-balance', label: '媒体余额', section: '账户与系统' },
  { to: '/settings', label: '系统设置', section: '账户与系统' },
  { to: '/operation-logs', label: '操作日志', section: '账户与系统' },
  { to: '/error-logs', label: '错误日志', section: '账户与系统' },
]

/**
 * "/monitor" would also cover the web users' pages below it; `access.ts` holds those back from
 * clients.
 */
const CLIENT_MENU: readonly MenuEntry[] = [
  { to: '/', label: '客户端仪表盘' },
  { to: '/platform-accounts', label: '账号授权', section: '本机执行' },
  { to: '/publishing', label: '托管发布', section: '本机执行' },
  { to: '/monitor', label: '监控', section: '本机执行' },
  { to: '/article-api-settings', label: '文章 API 设置', section: '接口与日志' },
  { to: '/operation-logs', label: '操作日志', section: '接口与日志' },
  { to: '/error-logs', label: '上传错误日志', section: '接口与日志' },
]

/**
 * Shared by agents and partners, with `roles` keeping the partner accounts to agents. There is no
 * entry for "/", so neither role may open that page.
 */
const CHANNEL_MENU: readonly MenuEntry[] = [
  { to: '/partner-management', label: '合伙人账号', section: '客户与渠道', roles: ['agent'] },
  { to: '/user-management', label: '用户管理', section: '客户与渠道' },
  { to: '/monitor/monthly', label: '客户月报', section: '效果与训练' },
  { to: '/monitor/training', label: 'AI 引导训练', section: '效果与训练' },
  { to: '/credits', label: '算力管理', section: '资产与设置' },
  { to: '/media-balance', label: '媒体余额', section: '资产与设置' },
  { to: '/settings', label: '渠道设置', section: '资产与设置' },
  { to: '/operation-logs', label: '操作日志', section: '资产与设置' },
  { to: '/error-logs', label: '错误日志', section: '资产与设置' },
]

/**
 * "/agent-management" is missing here but still open to the platform, through `PAGES_BESIDE_MENU`
 * in `access.ts`.
 */
const PLATFORM_MENU: readonly MenuEntry[] = [
  { to: '/', label: '代理商管理', section: '组织与账号' },
  { to: '/account-management', label: '账号中心', section: '组织与账号' },
  { to: '/official-media-management', label: '媒体运营', section: '业务运营' },
  { to: '/domain-requests', label: '域名申请', section: '业务运营' },
  { to: '/monitor/monthly', label: '客户月报', section: '业务运营' },
  { to: '/system-config', label: '业务参数配置', section: '平台配置' },
  { to: '/settings', label: '全局模型与存储', section: '平台配置' },
  { to: '/operation-logs', label: '操作日志', section: '审计日志' },
  { to: '/error-logs', label: '错误日志', section: '审计日志' },
]

/**
 * Being a full `Record`, it makes the type checker reject a new role until that role has a table.
 */
const MENUS: Record<Role, readonly MenuEntry[]> = {
  user: USER_MENU,
  client: CLIENT_MENU,
  agent: CHANNEL_MENU,
  partner: CHANNEL_MENU,
  platform: PLATFORM_MENU,
}

/**
 * Entries stay in table order, which is the order of the sidebar. A missing `allowPartner` counts
 * as true, so only an explicit false hides the partner accounts. The last parameter asks for just
 * that field, which lets `access.ts` pass the whole user record.
 */
export function roleMenu(
  role: Role,
  officialMediaEnabled = false,
  { allowPartner = true }: { allowPartner?: boolean } = {},
): MenuEntry[] {
  // An entry has to pass all three conditions. For a user without official media,
  // "/official-media" fails the second one and the history entry passes it. The result is a new
  // array, but the entries in it are those of the shared tables and must not be changed.
  return MENUS[role].filter(
    (entry) =>
      (entry.roles?.includes(role) ?? true) &&
      (officialMediaEnabled ? !entry.historyOnly : !entry.officialMedia) &&
      (allowPartner || entry.to !== '/partner-management'),
  )
}

/** The monitoring entry carries the mark of the brand under which the console presents itself. */
export function menuLabel(entry: MenuEntry, role: Role, brandMark: string): string {
  // The match is exact, so "/monitor/evaluation" keeps its plain label. With the mark "ABC", a
  // client reads "ABC监控" and a web user "ABC 监控".
  if (entry.to !== '/monitor') return entry.label
  return role === 'client' ? `${brandMark}${entry.label}` : `${brandMark} ${entry.label}`
}

/**
 * One table for all roles: a path that occurs in several menus gets the same icon in each, apart
 * from the exception in `menuIcon`.
 */
const ROUTE_ICONS: Partial<Record<string, IconName>> = {
  '/': 'layout-dashboard',
  '/brand-profile': 'building-2',
  '/brand-knowledge': 'book-open',
  '/enterprise-album': 'image',
  '/enterprise-videos': 'play',
  '/brand-keywords': 'tag',
  '/command': 'terminal',
  '/generation': 'sparkles',
  '/website': 'globe',
  '/official-media': 'megaphone',
  '/official-media/progress': 'scroll-text',
  '/monitor/evaluation': 'sparkles',
  '/monitor': 'monitor',
  '/credits': 'coins',
  '/media-balance': 'coins',
  '/settings': 'settings',
  '/operation-logs': 'scroll-text',
  '/error-logs': 'bug',
  '/platform-accounts': 'link-2',
  '/publishing': 'globe',
  '/article-api-settings': 'key-round',
  '/monitor/monthly': 'chart-column',
  '/monitor/training': 'sparkles',
  '/account-management': 'shield-check',
  '/official-media-management': 'megaphone',
  '/domain-requests': 'globe',
  '/system-config': 'square-terminal',
}

export function menuIcon(role: Role, to: string): IconName {
  // The platform's first page lists its agents; for every other role "/" is a dashboard.
  if (role === 'platform' && to === '/') return 'users'
  // "/partner-management" and "/user-management" have no row above and get their icon from this
  // fallback, as does a new entry until it is given one.
  return ROUTE_ICONS[to] ?? 'users'
}
