import { NICKNAME_PLATFORMS } from '#bridge/platform-abilities.ts'
import type { AuthOperationSnapshot } from '#bridge/platform-auth-channel.ts'
import { platformDisplayName } from '../../../../domain/platform-catalogue.ts'

interface NamedAccount {
  /** The service's row; a login on this computer has none. */
  id?: string
  accountId: string
  platformKey: string
  accountName: string
}

type Login = Pick<
  AuthOperationSnapshot,
  'platformKey' | 'accountId' | 'replacingRowId' | 'profileName'
>

/** Nobody types a name: it is the platform's nickname, else the old name, else the platform's own. */
export function defaultAccountName(accounts: readonly NamedAccount[], login: Login): string {
  const { platformKey, accountId, replacingRowId, profileName } = login
  const same = accounts.find((account) => account.accountId === accountId)
  const replaced = accounts.find(({ id }) => id !== undefined && id === replacingRowId)
  const taken = accounts
    .filter((other) => other.platformKey === platformKey)
    .filter((other) => other.accountId !== accountId && other.accountId !== replaced?.accountId)
    .map(({ accountName }) => accountName)

  if (profileName) return unique(profileName, taken)
  if (same) return same.accountName
  const platformName = platformDisplayName(platformKey)
  return replacingRowId ? (replaced?.accountName ?? platformName) : unique(platformName, taken)
}

/** The account's name, if somebody has signed in to it who goes by another and may be somebody else. */
export function findOtherName(
  accounts: readonly NamedAccount[],
  { platformKey, accountId, profileName }: Login,
): string | undefined {
  const account = accounts.find((one) => one.accountId === accountId)
  if (!account || !profileName || !NICKNAME_PLATFORMS.includes(platformKey)) return undefined
  const { accountName } = account
  // Of two accounts with one nickname the second has got a number.
  const isSame =
    accountName.startsWith(profileName) && /^\d{0,2}$/u.test(accountName.slice(profileName.length))
  return isSame || accountNamePlaceholderHint(account, true) ? undefined : accountName
}

/** Empty unless the account is still called after its platform. */
export function accountNamePlaceholderHint(account: NamedAccount, native: boolean): string {
  const name = account.accountName.normalize('NFC').trim()
  if (name.replace(/\d{1,3}$/u, '') !== platformDisplayName(account.platformKey)) return ''
  return native
    ? '仍为平台名占位；点「刷新」可尝试拉取平台昵称（需已交付含昵称读取的完整客户端）'
    : '仍为平台名占位；完整桌面客户端更新后，在本机点「刷新」可尝试拉取平台昵称'
}

function unique(name: string, taken: readonly string[]): string {
  let free = name
  for (let number = 2; taken.includes(free); number++) free = `${name}${number}`
  return free
}
