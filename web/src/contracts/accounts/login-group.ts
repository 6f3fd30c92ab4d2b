import { asText, lenient, lenientList } from '../lenient.ts'
import { isNumber } from '../readers.ts'
import { normalizePlatformAccountLimit } from './user-record.ts'

/** The client accounts and computers that sign in with the name and password of one web user. */
export const readLoginGroup = lenient({
  /** Goes back unchanged with every write, so that one made on an old copy is refused. */
  revision: (value) => (isNumber(value) ? value : asText(value)),
  username: asText,
  clientAccounts: lenientList({
    id: asText,
    username: asText,
    displayName: asText,
    loginUsername: asText,
  }),
  defaultClientAccountId: asText,
  platformAccountLimit: normalizePlatformAccountLimit,
  devices: lenientList({
    id: asText,
    name: asText,
    status: asText,
    clientAccountId: asText,
    lastSeenAt: asText,
  }),
})

export type LoginGroup = ReturnType<typeof readLoginGroup>
export type LoginDevice = LoginGroup['devices'][number]
