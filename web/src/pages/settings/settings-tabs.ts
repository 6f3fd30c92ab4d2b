import type { Role } from '../../contracts/accounts/user-record.ts'

const TAB_LABELS = {
  llm: '模型配置',
  oss: '云存储',
  credits: '算力消耗',
  'platform-brand': '平台品牌',
  'desktop-update': '客户端升级',
  account: '账户信息',
  desktop: '客户端下载',
  'dev-docs': '开发文档',
}
export type SettingsTabKey = keyof typeof TAB_LABELS

interface SettingsTab {
  key: SettingsTabKey
  label: string
}

/** A role's first tab is the one it sees when the address names none. */
const ROLE_TABS: Record<Role, readonly SettingsTabKey[]> = {
  agent: ['llm', 'oss', 'credits', 'platform-brand'],
  partner: ['llm', 'oss', 'credits', 'account'],
  user: ['account', 'desktop', 'dev-docs'],
  platform: ['llm', 'oss', 'desktop-update', 'account'],
  client: ['account'],
}

export function settingsTabsForRole(role: Role, independentModel: boolean): SettingsTab[] {
  const inherits = role === 'partner' && !independentModel
  return ROLE_TABS[role]
    .filter((key) => key !== 'oss' || !inherits)
    .map((key) => ({ key, label: TAB_LABELS[key] }))
}

export function pickSettingsTab(tabs: readonly SettingsTab[], wanted: string): SettingsTabKey {
  return (tabs.find(({ key }) => key === wanted) ?? tabs[0])?.key ?? 'account'
}

export function settingsHeading(role: Role, brandMark: string) {
  if (role === 'platform') {
    return {
      title: '全局模型与存储',
      description: '配置平台默认大模型、私有云存储与桌面端升级策略',
    }
  }
  if (role === 'user') {
    return {
      title: '系统设置',
      description: `管理账号安全、下载桌面客户端与查看${brandMark}开发接口文档`,
    }
  }
  return {
    title: role === 'client' ? '系统设置' : '渠道设置',
    description: `配置${brandMark}模型、存储与渠道计费参数`,
  }
}
