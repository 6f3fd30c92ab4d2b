import type { CredentialSummary } from '#bridge/platform-auth-channel.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { normalizePlatformAccountLimit } from '../../../contracts/accounts/user-record.ts'
import type { PlatformAccountRecord } from '../../../contracts/media/platform-account.ts'
import { asObject } from '../../../contracts/readers.ts'
import { accountsWithLocalCredential } from '../../../features/platform-accounts/account-tasks.ts'
import { callPlatformAuth } from '../../../features/platform-accounts/platform-auth.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import {
  applyCachedQualification,
  type QualificationCache,
} from './qualification/qualification-cache.ts'
import { hasCode, hasPlatformAuth } from './login/use-platform-auth.ts'

export interface ListedAccount extends PlatformAccountRecord {
  /** Its login on this computer. */
  credential: CredentialSummary | undefined
  /** Also expired when only this computer knows so. `status` stays the service's word. */
  effectiveStatus: PlatformAccountRecord['status']
}

export type ListedAccounts = ReturnType<typeof useListedAccounts>

/** The service's accounts; at the desktop only those whose login this computer keeps. */
export function useListedAccounts(cache: QualificationCache) {
  const native = hasPlatformAuth()
  const service = useResource('platform-accounts', loadAccounts)
  const vault = useResource('credentials', loadVault, {
    enabled: native,
    failure: '本机授权操作失败，请重试',
  })

  const credentials = vault.data?.credentials ?? []
  const bound = service.data?.accounts ?? []
  const local = native ? accountsWithLocalCredential(bound, credentials) : bound
  const accounts = local.map((account): ListedAccount => {
    const credential = credentials.find(({ accountId }) => accountId === account.accountId)
    const effectiveStatus = credential?.expired ? 'expired' : account.status
    return { ...applyCachedQualification(account, cache), credential, effectiveStatus }
  })

  const damage = vault.data?.damage ?? ''
  const error = service.error || vault.error
  const loading = service.reading || vault.reading
  const limit = service.data?.limit ?? 1
  const onPlatform = (key: string) => accounts.filter(({ platformKey }) => platformKey === key)

  return {
    accounts,
    /** On whatever computer. */
    bound,
    credentials,
    /** Why this computer's logins can't be listed, when one of them is damaged. */
    damage,
    error,
    /** A read is under way. The last rows stay meanwhile. */
    loading,
    isFirstLoad: service.loading,
    /** Both lists are there and up to date. */
    isReady: !loading && !error && !damage,
    limit,
    onPlatform,
    isFull: (key: string) => onPlatform(key).length >= limit,
    reload: () => {
      service.reload()
      vault.reload()
    },
  }
}

async function loadAccounts() {
  const [accounts, user] = await Promise.all([ConsoleApi.platformAccounts(), ConsoleApi.me()])
  return {
    accounts: accounts.filter(({ status }) => status !== 'unbound'),
    limit: normalizePlatformAccountLimit(asObject(user).platformAccountLimit),
  }
}

async function loadVault(): Promise<{ credentials?: CredentialSummary[]; damage?: string }> {
  try {
    return { credentials: await callPlatformAuth((auth, token) => auth.list(token)) }
  } catch (error) {
    if (!hasCode(error, ['VAULT_UNREADABLE'])) throw error
    return { damage: error.message }
  }
}
