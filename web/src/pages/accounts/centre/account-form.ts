import { ROLE_LABELS } from '../../../contracts/accounts/roles.ts'
import {
  userDisplayName,
  type Role,
  type UserRecord,
} from '../../../contracts/accounts/user-record.ts'
import { initialBalanceFields } from '../../../contracts/funds/money.ts'
import { defaultExpiryDate, expiryDate } from '../shared/account-list.ts'

export type AccountFormValues = ReturnType<typeof blankAccountForm>

export const isChannel = (role: Role) => role === 'agent' || role === 'partner'
export const getsInitialBalances = (role: Role) => isChannel(role) || role === 'user'
export const belongsToAgent = (role: Role) => role !== 'agent' && role !== 'platform'

export function blankAccountForm(role: Role) {
  return {
    role,
    username: '',
    password: '',
    phone: '',
    agentId: '',
    partnerId: '',
    expiresAt: defaultExpiryDate(),
    maxUsers: '0',
    platformAccountLimit: '1',
    allowWebsite: true,
    officialMediaEnabled: isChannel(role),
    manualPublishConfirm: false,
    independentModel: false,
    initialCredit: '',
    initialMedia: '',
    /** The operator knows what a client account of its own takes away. */
    acknowledged: false,
  }
}

export function filledAccountForm(account: UserRecord): AccountFormValues {
  const blank = blankAccountForm(account.role)
  return {
    ...blank,
    // Only a new account starts with it: where a record is silent, it is off.
    allowWebsite: false,
    ...account,
    expiresAt: expiryDate(account),
    maxUsers: String(account.maxUsers ?? blank.maxUsers),
    platformAccountLimit: String(account.platformAccountLimit ?? blank.platformAccountLimit),
  }
}

/** Throws when an initial balance is no amount. */
export function newAccount(values: AccountFormValues) {
  const { role, username, password, agentId, partnerId } = values
  return {
    ...editableFields(values),
    role,
    username,
    password,
    ...(belongsToAgent(role) && { agentId }),
    ...(role === 'user' && { partnerId }),
    ...(getsInitialBalances(role) && initialBalanceFields(values)),
  }
}

/** The members of the form that an existing account can change. */
export function editableFields(values: AccountFormValues) {
  const { role, phone, expiresAt, independentModel, officialMediaEnabled } = values
  const { allowWebsite, manualPublishConfirm } = values
  const switches = { independentModel, officialMediaEnabled }
  return {
    phone,
    expiresAt,
    ...(isChannel(role) && { maxUsers: Number(values.maxUsers), ...switches }),
    ...(role === 'client' && { platformAccountLimit: Number(values.platformAccountLimit) || 1 }),
    ...(role === 'user' && { allowWebsite, manualPublishConfirm, ...switches }),
  }
}

const AFTER_CREATION: Readonly<Partial<Record<Role, string>>> = {
  user: '已自动开通默认客户端，网页端与桌面客户端使用同一套账密登录。',
  client: '可从桌面客户端登录；如需归属已有网页用户，请到其「统一登录」中关联。',
}

export function accountSavedMessage(account: UserRecord, edited: boolean): string {
  const subject = `${ROLE_LABELS[account.role]}「${userDisplayName(account)}」`
  if (edited) return `已保存${subject}。`
  return `已创建${subject}，${AFTER_CREATION[account.role] ?? '可从网页端登录。'}`
}
