import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { accountExpiry } from '../../../features/account/account-expiry.ts'
import { isActive, normalizeAccountList } from '../shared/account-list.ts'

/** The three lists of accounts that an agent keeps. A partner has only the first. */
export const ACCOUNT_VIEWS = {
  web: {
    subject: '用户',
    total: '网页用户总数',
    empty: '暂无用户数据',
    load: async () => normalizeAccountList(await ConsoleApi.users(), 'user'),
    update: ConsoleApi.updateUser,
  },
  client: {
    subject: '客户端账号',
    total: '客户端账号总数',
    empty: '暂无客户端账号',
    load: async () => normalizeAccountList(await ConsoleApi.clientUsers(), 'client'),
    update: ConsoleApi.updateClientUser,
  },
  partner: {
    subject: '合伙人',
    total: '合伙人总数',
    empty: '暂无合伙人账号',
    load: async () => normalizeAccountList(await ConsoleApi.partners(), 'partner'),
    update: ConsoleApi.updatePartner,
  },
}

export type AccountView = keyof typeof ACCOUNT_VIEWS
export type AccountLists = Record<AccountView, UserRecord[]>

export async function loadAccountLists(isAgent: boolean): Promise<AccountLists> {
  const [web, client, partner] = await Promise.all([
    ACCOUNT_VIEWS.web.load(),
    isAgent ? ACCOUNT_VIEWS.client.load() : [],
    isAgent ? ACCOUNT_VIEWS.partner.load() : [],
  ])
  return { web, client, partner }
}

export const hasMedia = (operator: UserRecord) => operator.officialMediaEnabled !== false

export type RowAction =
  | 'edit'
  | 'recharge'
  | 'password'
  | 'deduct'
  | 'media'
  | 'ledger'
  | 'impersonate'
  | 'status'
  | 'delete'
  | 'website'
  | 'review'
  | 'users'

/** A partner with a model of its own also has credit of its own, which its agent leaves alone. */
export function takesCredit(view: AccountView, account: UserRecord): boolean {
  return view === 'web' || (view === 'partner' && !account.independentModel)
}

interface StripAction {
  action: RowAction
  label: string
  danger?: boolean
}

/** What the strip below a row offers, in its order. */
export function stripActions(
  operator: UserRecord,
  view: AccountView,
  account: UserRecord,
): StripAction[] {
  const active = isActive(account)
  const password = { action: 'password', label: '重置密码' } as const
  const status = { action: 'status', label: active ? '禁用' : '启用', danger: active } as const
  if (view === 'client') return [password, status]

  const mayDeduct = operator.role === 'agent' || operator.independentModel === true
  const offers: (StripAction | false)[] = [
    password,
    mayDeduct && takesCredit(view, account) && { action: 'deduct', label: '扣除' },
    hasMedia(operator) && { action: 'media', label: '媒体划拨' },
    { action: 'ledger', label: '明细' },
    active && !accountExpiry(account).expired && { action: 'impersonate', label: '免密登录' },
    status,
    { action: 'delete', label: '删除', danger: true },
  ]
  return offers.filter((offer) => offer !== false)
}
