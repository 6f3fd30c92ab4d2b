import { BrowserWindow, session, type Session, type WebContents } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { poll } from '../../core/timers.ts'
import { showToUser } from '../outside-windows/call-user.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { isDraftDestination, selectDraftEntry } from './draft-list.ts'
import {
  applyExternalBrowserIdentity,
  configureExternalBrowserSession,
  externalWindowOpenable,
} from '../outside-windows/external-browser.ts'
import { bindExternalBrowserPopups } from '../outside-windows/external-popups.ts'
import { fittingSize } from '../outside-windows/window-size.ts'
import { outsideWebPreferences } from '../outside-windows/outside-web-preferences.ts'
import visibleDraftLinks from './page/visible-draft-links.page.ts?page'
import { platformCookies } from '../login-rules/login-recognition.ts'
import { createPlatformNavigationPolicy } from '../login-rules/platform-navigation.ts'
import { tellLoginNotSaved } from './platform-page-dialogs.ts'
import { pageFailure, platformPageOpenError } from './platform-page-failures.ts'
import { loadPlatformPage } from './platform-page-load.ts'
import { bindPlatformPageMenu } from './platform-page-menu.ts'
import {
  PLATFORM_DRAFT_PAGES,
  PLATFORM_PUBLISH_PAGES,
  platformPage,
  type PagePurpose,
} from './page-addresses.ts'
import {
  bindPlatformWindowClose,
  followPopups,
  type PageWindow,
} from '../outside-windows/platform-window-close.ts'
import { outsideSessions, type OutsideSession } from '../outside-windows/outside-sessions.ts'
import { seedSessionCookies } from '../outside-windows/session-cookies.ts'
import { within } from '../../core/time-limit.ts'
import { watchWechatLogin } from './wechat-login-watch.ts'
import type { SaveWechatLogin } from './wechat-manual-session.ts'

export interface PlatformPageInput {
  accountId: string
  platformKey: PlatformKey
  accountName: string
  /** The account's stored login. */
  cookies: readonly BrowserCookie[]
  /** Closes the window. */
  signal: AbortSignal
  purpose?: PagePurpose
  onClosed?: () => void
  /** Keeps a login that the user renews in the window; WeChat's only. */
  onSessionCookies?: SaveWechatLogin
  onNavigationFailure?: (code: string, action: 'openPublisher' | 'openQualification') => void
}

export interface ManualPageHandle {
  /** Where a window that was opened for drafts is now. */
  readonly destination: 'drafts' | 'management'
  focus(): void
  close(): Promise<void>
}

/**
 * Opens a platform's own page for a person, with the account's stored login in a browser session of its
 * own. The client never types, clicks or submits there, and the page knows nothing of the client.
 */
export async function createPlatformPublishPageWindow(
  input: PlatformPageInput,
  { show = true } = {},
): Promise<ManualPageHandle> {
  if (input.signal.aborted) throw pageFailure('closed')
  const address = platformPage(input.platformKey, input.purpose ?? 'editor')
  const lent = await outsideSessions.borrow(input.accountId)
  if (input.signal.aborted) {
    await lent.release()
    throw pageFailure('closed')
  }
  const window = new PlatformPageWindow(input, lent)
  await window.open(address, show)
  return window
}

const LOAD_LIMIT_MS = 30_000
const DRAFTS_LIMIT_MS = 6000
const DRAFTS_READ_MS = 1000
const DRAFTS_PAUSE_MS = 300

const PURPOSE_LABELS: Record<PagePurpose, string> = {
  qualification: '转正答题',
  drafts: '草稿与作品',
  management: '平台后台',
  editor: '手动发布页',
}

class PlatformPageWindow implements ManualPageHandle {
  private readonly input: PlatformPageInput
  private readonly purpose: PagePurpose
  private readonly lent: OutsideSession
  private readonly session: Session
  private readonly userAgent: string
  private readonly allow: (address: string) => boolean
  private readonly window: BrowserWindow
  private readonly page: WebContents
  private readonly popups = new Set<PageWindow>()
  /** Aborts as soon as the window is gone. */
  private readonly ending = new AbortController()
  private opened = false
  /** Asked to close, which ends a load before it ends the window. */
  private isClosing = false
  private draftList: string | undefined

  constructor(input: PlatformPageInput, lent: OutsideSession) {
    const { platformKey, accountName, purpose = 'editor' } = input
    this.input = input
    this.purpose = purpose
    this.lent = lent
    const browserSession = lent.session
    this.session = browserSession
    this.userAgent = configureExternalBrowserSession(
      browserSession,
      session.defaultSession.getUserAgent(),
    )
    this.allow = createPlatformNavigationPolicy(browserSession, platformKey)
    const { name } = PLATFORM_PUBLISH_PAGES[platformKey]
    const title = [name, accountName, PURPOSE_LABELS[purpose]].join(' · ')
    this.window = new BrowserWindow({
      ...fittingSize({ width: 1280, height: 920, minWidth: 1000, minHeight: 700 }),
      show: false,
      title,
      autoHideMenuBar: false,
      webPreferences: outsideWebPreferences(browserSession),
    })
    this.page = this.window.webContents
    this.window.on('page-title-updated', (event) => event.preventDefault())
    this.window.on('close', () => (this.isClosing = true))
    this.window.on('closed', () => {
      this.end()
      input.onClosed?.()
    })
    input.signal.addEventListener('abort', this.end)
    bindPlatformWindowClose(this.window)
    this.guardNavigation()
    bindPlatformPageMenu({
      window: this.window,
      platformKey,
      accountName,
      allow: this.allow,
      ended: this.ending.signal,
      onFailure: (code, action) => this.reportFailure(code, action),
    })
  }

  async open(address: string, show: boolean): Promise<void> {
    const { platformKey, cookies } = this.input
    const ended = this.ending.signal
    let stage: 'credentials' | 'load' = 'credentials'
    try {
      await seedSessionCookies(this.session, platformCookies(platformKey, cookies), () =>
        ended.throwIfAborted(),
      )
      stage = 'load'
      this.keepWechatLogin()
      await applyExternalBrowserIdentity(this.session, this.page, this.userAgent)
      ended.throwIfAborted()
      if (show) this.window.show()
      await this.loadFirst(address)
      if (this.isClosing) throw pageFailure('closed')
      ended.throwIfAborted()
      this.opened = true
    } catch (error) {
      const cause = ended.aborted || this.isClosing ? pageFailure('closed') : error
      await this.close()
      throw platformPageOpenError(cause, { purpose: this.purpose, stage })
    }
  }

  get destination(): 'drafts' | 'management' {
    const { draftList } = this
    if (!draftList || this.window.isDestroyed()) return 'management'
    return isDraftDestination(this.page.getURL(), draftList) ? 'drafts' : 'management'
  }

  focus(): void {
    if (this.window.isDestroyed()) return
    showToUser(this.window)
  }

  close(): Promise<void> {
    this.end()
    return this.lent.release()
  }

  private readonly end = (): void => {
    if (this.ending.signal.aborted) return
    this.ending.abort()
    this.input.signal.removeEventListener('abort', this.end)
    for (const popup of this.popups) {
      if (!popup.isDestroyed()) popup.destroy()
    }
    if (!this.window.isDestroyed()) this.window.destroy()
    // An opening under way may still write a cookie. It wipes the session when it has noticed.
    if (this.opened) void this.close()
  }

  private async loadFirst(address: string): Promise<void> {
    const options = { signal: this.ending.signal, limitMs: LOAD_LIMIT_MS }
    await loadPlatformPage(this.window, address, options)
    if (this.purpose !== 'drafts') return
    this.draftList = PLATFORM_DRAFT_PAGES[this.input.platformKey]
    if (this.draftList) return
    const found = await this.findDraftList()
    if (!found) return
    await loadPlatformPage(this.window, found, options)
    this.draftList = found
  }

  /** The back office builds its menu after it has loaded. */
  private findDraftList(): Promise<string | undefined> {
    const { signal } = this.ending
    return poll({ limitMs: DRAFTS_LIMIT_MS, everyMs: DRAFTS_PAUSE_MS, signal }, async () => {
      const links = await within(DRAFTS_READ_MS, signal, this.readDraftLinks()).catch(() => [])
      signal.throwIfAborted()
      return selectDraftEntry(this.input.platformKey, links)
    })
  }

  private async readDraftLinks(): Promise<string[]> {
    const links: unknown = await this.page.executeJavaScript(`(${visibleDraftLinks})()`)
    return Array.isArray(links) ? links.filter((link) => typeof link === 'string') : []
  }

  private guardNavigation(): void {
    const { window, page, session: browserSession, userAgent, allow } = this
    const guard = (event: { url: string; preventDefault(): void }) => {
      if (!externalWindowOpenable(event.url, allow)) event.preventDefault()
    }
    page.on('will-navigate', guard)
    page.on('will-redirect', guard)
    const { name } = PLATFORM_PUBLISH_PAGES[this.input.platformKey]
    bindExternalBrowserPopups(page, { parent: window, name, browserSession, userAgent, allow })
    followPopups(page, (popup) => {
      this.popups.add(popup)
      popup.on('closed', () => this.popups.delete(popup))
      bindPlatformWindowClose(popup)
    })
  }

  private keepWechatLogin(): void {
    const { cookies, onSessionCookies: save } = this.input
    if (!save) return
    watchWechatLogin(this.page, this.ending.signal, {
      cookies,
      save,
      onError: ({ code, message }) => {
        this.reportFailure(code, 'openPublisher')
        tellLoginNotSaved(this.window, message)
      },
    })
  }

  private reportFailure(code: string, action: 'openPublisher' | 'openQualification'): void {
    try {
      this.input.onNavigationFailure?.(code, action)
    } catch {
      // The user must hear of it all the same.
    }
  }
}
