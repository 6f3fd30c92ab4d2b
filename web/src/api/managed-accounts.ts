import { requireUserRecord, type UserRecord } from '../contracts/user-record.ts'
import { call, path } from './call.ts'

export const managedAccounts = {
  updateManagedAccount: (accountId: string, changes: Partial<UserRecord>) =>
    call('PATCH', path`/auth/accounts/${accountId}`, { body: changes }).then(requireUserRecord),
}
