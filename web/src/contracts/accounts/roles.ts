import type { Role } from './user-record.ts'

export const ROLE_LABELS: Readonly<Record<Role, string>> = {
  platform: '系统管理员',
  agent: '代理商',
  partner: '合伙人',
  user: '网页用户',
  client: '桌面客户端',
}

const CREATABLE_ROLES: Readonly<Record<Role, readonly Role[]>> = {
  platform: ['agent', 'partner', 'user', 'client', 'platform'],
  agent: ['partner', 'user', 'client'],
  partner: ['user'],
  user: [],
  client: [],
}

/** The roles whose accounts this role may create, in the order in which forms offer them. */
export function rolesCreatableBy(role: Role): readonly Role[] {
  return CREATABLE_ROLES[role]
}
