import { parsePlatformAccounts } from '../../contracts/media/platform-account.ts'
import { call, path, write } from '../call.ts'

export const platformAccounts = {
  platformAccounts: () => call('GET', '/platform-accounts').then(parsePlatformAccounts),

  accountUnbind: (platformAccountId: string) =>
    write('POST', path`/platform-accounts/${platformAccountId}/unbind`),
}
