import type { OpenedPlatformPage, PlatformAccountRow } from '#bridge/platform-auth-channel.ts'
import type { LoginScope } from '../../core/login-scopes.ts'
import type { ManualPages } from '../account-call.ts'
import { credentialSessionRevision } from '../vault/credential-record.ts'
import type { CredentialVault } from '../vault/credential-vault.ts'
import { ManualPage, type ManualPageOptions } from './manual-page.ts'
import { platformCookies } from '../login-rules/login-recognition.ts'
import { pageFailure } from './platform-page-failures.ts'
import { platformPage, type PagePurpose } from './page-addresses.ts'

export interface PlatformPublishPagesOptions extends Pick<ManualPageOptions, 'createWindow'> {
  vault: Pick<CredentialVault, 'read' | 'refreshSession'>
}

/** The windows that one console login has opened. */
interface PageGroup {
  ownerId: string
  /** By purpose and account the window that may be used again. */
  latest: Map<string, ManualPage>
  /** Also those whose login has been renewed elsewhere: they may hold unsaved work. */
  open: Set<ManualPage>
  /** How often each account was let go, so that an opening under way notices. */
  closings: Map<string, number>
}

/** Opens the platforms' own pages for a person, each account in windows with its own stored login. */
export class PlatformPublishPages implements ManualPages {
  private readonly options: PlatformPublishPagesOptions
  private readonly groups = new Map<string, PageGroup>()

  constructor(options: PlatformPublishPagesOptions) {
    this.options = options
  }

  async open(
    scope: Pick<LoginScope, 'id' | 'ownerId'>,
    row: PlatformAccountRow,
    stillCurrent: () => void,
    { purpose = 'editor' }: { purpose?: PagePurpose } = {},
  ): Promise<OpenedPlatformPage> {
    stillCurrent()
    const { accountId, platformKey } = row
    platformPage(platformKey, purpose)
    if (!row.bound) throw pageFailure('accountExpired')
    const group = this.groupOf(scope)
    const closings = group.closings.get(accountId)
    const login = await this.options.vault.read(group.ownerId, accountId)
    stillCurrent()
    if (this.groups.get(scope.id) !== group || group.closings.get(accountId) !== closings) {
      throw pageFailure('loginChanged')
    }
    if (!login) throw pageFailure('loginMissing')
    if (login.platformKey !== platformKey) throw pageFailure('platformMismatch')
    if (login.pendingSync) throw pageFailure('notSynced')
    const cookies = platformCookies(platformKey, login.cookies)
    if (cookies.length === 0) throw pageFailure('loginExpired')

    const key = `${purpose}:${accountId}`
    const former = group.latest.get(key)
    const reused = former?.revision === credentialSessionRevision(login)
    const page = reused
      ? former
      : this.openPage(group, key, { row, purpose, login, cookies, stillCurrent })
    const window = await page.open()
    stillCurrent()
    if (page.ended.aborted) throw pageFailure('closed')
    window.focus()
    return {
      rowId: row.id,
      platformKey,
      reused,
      ...(purpose === 'drafts' && { destination: window.destination }),
    }
  }

  /** For an account that was unbound or replaced. */
  closeAccount(ownerId: string, accountId: string): void {
    for (const group of this.groups.values()) {
      if (group.ownerId !== ownerId) continue
      group.closings.set(accountId, (group.closings.get(accountId) ?? 0) + 1)
      for (const page of group.open) {
        if (page.accountId === accountId) page.end()
      }
    }
  }

  /** For a console login that has ended. */
  revoke(scopeId: string): void {
    const group = this.groups.get(scopeId)
    this.groups.delete(scopeId)
    for (const page of group?.open ?? []) page.end()
  }

  private groupOf({ id, ownerId }: Pick<LoginScope, 'id' | 'ownerId'>): PageGroup {
    let group = this.groups.get(id)
    if (ownerId === undefined || (group && group.ownerId !== ownerId)) {
      throw pageFailure('loginChanged')
    }
    if (!group) {
      group = { ownerId, latest: new Map(), open: new Set(), closings: new Map() }
      this.groups.set(id, group)
    }
    return group
  }

  private openPage(
    group: PageGroup,
    key: string,
    details: Pick<ManualPageOptions, 'row' | 'purpose' | 'login' | 'cookies' | 'stillCurrent'>,
  ): ManualPage {
    const page = new ManualPage({
      ...this.options,
      ...details,
      isLatest: () => group.latest.get(key) === page,
    })
    group.latest.set(key, page)
    group.open.add(page)
    page.ended.addEventListener('abort', () => {
      group.open.delete(page)
      if (group.latest.get(key) === page) group.latest.delete(key)
    })
    return page
  }
}
