import { accounts } from './accounts.ts'
import { album } from './album.ts'
import { brand } from './brand.ts'
import { funds } from './funds.ts'
import { logs } from './logs.ts'
import { managedAccounts } from './managed-accounts.ts'
import { signIn } from './sign-in.ts'

/** Every request that the console sends to the service, by name. Pages build no addresses. */
export const ConsoleApi = {
  ...signIn,
  ...accounts,
  ...managedAccounts,
  ...brand,
  ...album,
  ...funds,
  ...logs,
}
