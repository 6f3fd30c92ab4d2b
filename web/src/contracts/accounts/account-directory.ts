import { oneOf } from '#bridge/shapes.ts'
import { ensure, isList, listOf, pick } from '../readers.ts'
import { parseUserRecord, ROLES, type Role, type UserRecord } from './user-record.ts'

/** The accounts that the signed-in one manages. */
export interface AccountDirectory {
  accounts: UserRecord[]
  /** The agents and partners among whom an account can have its owners. */
  parents: UserRecord[]
  creatableRoles: Role[]
}

const DIRECTORY = { accounts: isList, parents: isList, creatableRoles: listOf(oneOf(ROLES)) }

export function parseAccountDirectory(reply: unknown): AccountDirectory {
  const { accounts, parents, creatableRoles } = pick(reply, DIRECTORY, '账号目录响应无效')
  return { accounts: accounts.map(readAccount), parents: parents.map(readAccount), creatableRoles }
}

function readAccount(value: unknown): UserRecord {
  const account = parseUserRecord(value)
  ensure(account !== undefined, '账号信息响应无效')
  return account
}
