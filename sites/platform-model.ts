import { randomInt } from 'node:crypto'

/** An account on a platform. A test may rename or block it while it is signed in. */
export interface MediaAccount {
  readonly id: string
  name: string
  /** The platform turns the account away, with all its logins. */
  blocked: boolean
  /** One number for each browser that is signed in. Emptied, it signs all of them out. */
  readonly logins: Set<string>
}

export interface Login {
  readonly account: MediaAccount
  /** Digits only, since some platforms show it in addresses. */
  readonly number: string
}

/** What a platform knows, apart from its pages. */
export class PlatformModel {
  /** Every request so far, like "GET www.zhihu.com/api/v4/me". */
  readonly requests: string[] = []
  /** Who signs in where a phone scans a code. */
  phoneAccount = '手机上的账号'

  private readonly accounts = new Map<string, MediaAccount>()

  /** Whoever comes for the first time gets an account. */
  account(loginName: string): MediaAccount {
    let account = this.accounts.get(loginName)
    if (!account) {
      const id = String(10_001 + this.accounts.size)
      account = { id, name: loginName, blocked: false, logins: new Set() }
      this.accounts.set(loginName, account)
    }
    return account
  }

  signIn(loginName: string): Login | undefined {
    const account = this.account(loginName)
    if (account.blocked) return undefined
    const number = String(randomInt(1e9, 1e14))
    account.logins.add(number)
    return { account, number }
  }

  findLogin(number = ''): Login | undefined {
    const account = [...this.accounts.values()].find(({ logins }) => logins.has(number))
    return account && !account.blocked ? { account, number } : undefined
  }
}
