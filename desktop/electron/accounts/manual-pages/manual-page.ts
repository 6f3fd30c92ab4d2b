import type { PlatformAccountRow } from '#bridge/platform-auth-channel.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { credentialSessionRevision, type CredentialRecord } from '../vault/credential-record.ts'
import type { CredentialVault } from '../vault/credential-vault.ts'
import { pageFailure } from './platform-page-failures.ts'
import type { ManualPageHandle, PlatformPageInput } from './platform-page-window.ts'
import type { PagePurpose } from './page-addresses.ts'

export interface ManualPageOptions {
  vault: Pick<CredentialVault, 'refreshSession'>
  createWindow: (page: PlatformPageInput) => Promise<ManualPageHandle>
  row: PlatformAccountRow
  purpose: PagePurpose
  /** The stored login, and those of its cookies that the window gets. */
  login: CredentialRecord
  cookies: BrowserCookie[]
  /** Throws once the console's login has changed. */
  stillCurrent: () => void
  /** Whether no newer window has taken this one's place. */
  isLatest: (page: ManualPage) => boolean
}

/** One window in which a person works with an account, from its opening until it closes. */
export class ManualPage {
  readonly accountId: string
  /** The stored login that the window holds. */
  revision: string

  private readonly options: ManualPageOptions
  private readonly ending = new AbortController()
  private opening: Promise<ManualPageHandle> | undefined

  constructor(options: ManualPageOptions) {
    this.options = options
    this.accountId = options.row.accountId
    this.revision = credentialSessionRevision(options.login)
  }

  /** Aborts when the window has closed, and closes it otherwise. */
  get ended(): AbortSignal {
    return this.ending.signal
  }

  readonly end = (): void => this.ending.abort()

  /** The window, opened once for all who ask. */
  open(): Promise<ManualPageHandle> {
    this.opening ??= this.createWindow()
    return this.opening
  }

  private async createWindow(): Promise<ManualPageHandle> {
    const { createWindow, row, purpose, cookies } = this.options
    const { accountId, platformKey, accountName } = row
    try {
      this.assertCurrent()
      const window = await createWindow({
        accountId,
        platformKey,
        accountName,
        cookies,
        purpose,
        signal: this.ended,
        onClosed: this.end,
        ...(platformKey === 'wechat_mp' && {
          onSessionCookies: (renewed, assertDocument) => this.keepLogin(renewed, assertDocument),
        }),
      })
      this.assertCurrent()
      return window
    } catch (error) {
      this.end()
      throw error
    }
  }

  private assertCurrent(): void {
    this.options.stillCurrent()
    if (this.ended.aborted) throw pageFailure('overtaken')
  }

  /** Stores a login that the user has renewed in the window, unless a newer one exists by then. */
  private async keepLogin(cookies: BrowserCookie[], assertDocument: () => void): Promise<void> {
    const { vault, login, isLatest } = this.options
    const { ownerId, accountId, savedAt } = login
    const assertCurrent = () => {
      this.assertCurrent()
      assertDocument()
      if (!isLatest(this)) throw pageFailure('superseded')
    }
    assertCurrent()
    const renewed = { cookies, verifiedAt: new Date().toISOString() }
    await vault.refreshSession(ownerId, accountId, {
      ...renewed,
      expectedSavedAt: savedAt,
      expectedRevision: this.revision,
      assertCurrent,
    })
    this.revision = credentialSessionRevision({ savedAt, ...renewed })
  }
}
