import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import type { Step } from '../../../session/session-scope.ts'
import type { Touched } from '../../../ui/hooks/use-action.ts'
import { useCreation } from '../../../ui/hooks/use-creation.ts'
import type { AccountSource } from './account-writes.ts'

export interface NewAccount {
  username: string
}

interface AccountList extends Pick<AccountSource, 'load'>, Touched {
  /** As the page shows it. Before it is read, nobody knows whether a name was taken. */
  accounts?: readonly UserRecord[]
}

/**
 * Creates accounts, often with money, and without a request id: only the list tells whether one has
 * been made. It belongs to the page, because who got no answer may close the form and begin anew.
 */
export function useAccountCreation({ load, reload, accounts }: AccountList) {
  const create = useCreation()

  return async <Reply>(
    step: Step,
    body: NewAccount,
    send: (body: NewAccount) => Promise<Reply>,
  ): Promise<Reply | UserRecord> => {
    const isNamed = ({ username }: UserRecord) => username === body.username
    const wasFree = accounts && !accounts.some(isNamed)
    const made = await create<{ body: NewAccount; account: Reply | UserRecord }>(step, {
      send: async () => ({ body, account: await send(body) }),
      find: async () => {
        const account = wasFree ? (await load()).find(isNamed) : undefined
        return account && { body, account }
      },
    })
    if (JSON.stringify(made.body) === JSON.stringify(body)) return made.account
    // The user has gone on typing meanwhile, maybe only to get round a name that seemed taken.
    reload()
    throw new Error(
      `账号「${made.body.username}」在上次提交时已经创建，以当时填写的内容为准。还需要另一个账号时，请再次提交`,
    )
  }
}

export type CreateAccount = ReturnType<typeof useAccountCreation>
