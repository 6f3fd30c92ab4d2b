import { randomInt } from 'node:crypto'
import { PlatformContent } from './kit/platform-content.ts'

/** An account on a platform. A test may rename or block it while it is signed in. */
export interface MediaAccount {
  readonly id: string
  name: string
  /** The platform turns the account away, with all its logins. */
  blocked: boolean
  hasPhone: boolean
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
  /** Milliseconds since 1970. A site asks no other clock, since tests move this one. */
  readonly clock: () => number
  readonly content: PlatformContent
  /** Ways in which this one platform differs from day to day. Its folder names them. */
  readonly variants = new Set<string>()
  /** Who signs in where a phone scans a code, unless another name is given. */
  phoneAccount = '手机上的账号'
  /** For how many seconds a browser keeps a new login. */
  loginLastsS = 30 * 24 * 60 * 60
  /** Whoever has given no phone number sees no other page until they have. */
  asksForPhone = false

  private readonly accounts = new Map<string, MediaAccount>()

  constructor(clock: () => number = Date.now) {
    this.clock = clock
    this.content = new PlatformContent(clock)
  }

  /** From now on the platform differs in exactly these ways. */
  showOnly(...variants: readonly string[]): void {
    this.variants.clear()
    for (const variant of variants) this.variants.add(variant)
  }

  /** Whoever comes for the first time gets an account. */
  account(loginName: string): MediaAccount {
    let account = this.accounts.get(loginName)
    if (!account) {
      const id = String(10_001 + this.accounts.size)
      account = { id, name: loginName, blocked: false, hasPhone: false, logins: new Set() }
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

  /** Browsers keep their cookies, which are worth nothing from now on. */
  endLogins(): void {
    for (const { logins } of this.accounts.values()) logins.clear()
  }

  findLogin(number = ''): Login | undefined {
    const account = [...this.accounts.values()].find(({ logins }) => logins.has(number))
    return account && !account.blocked ? { account, number } : undefined
  }
}
