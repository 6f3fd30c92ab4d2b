import { parseAccountDirectory } from '../../contracts/accounts/account-directory.ts'
import { requireUserRecord } from '../../contracts/accounts/user-record.ts'
import { call, path, write } from '../call.ts'

/** The `dryRun` tells how many accounts the confirmed run would change. */
type ModelMarkClearing = ({ dryRun: true } | { confirm: true }) & { agentId?: string }

interface AccountMigration {
  sourceAgentId: string
  targetAgentId: string
  accountId: string
  accountType: string
}

export const managedAccounts = {
  accountDirectory: (signal?: AbortSignal) =>
    call('GET', '/auth/accounts', { signal }).then(parseAccountDirectory),

  createManagedAccount: (account: object) =>
    write('POST', '/auth/accounts', { body: account }, requireUserRecord),

  updateManagedAccount: (accountId: string, changes: object) =>
    write('PATCH', path`/auth/accounts/${accountId}`, { body: changes }, requireUserRecord),

  clearIndependentModelMarks: (request: ModelMarkClearing) =>
    write('POST', '/auth/accounts/clear-independent-model-marks', { body: request }),

  migrateManagedAccount: (request: AccountMigration) =>
    write('POST', '/auth/migrate-account', { body: request }),
}
