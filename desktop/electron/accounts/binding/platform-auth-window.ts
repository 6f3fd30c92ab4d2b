import { BrowserWindow, session, type Session, type WebContents, type WebRequest } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import {
  isAbortedLoad,
  navigationTarget,
  safeAuthLoadErrorDetails,
  type AuthLoadError,
} from '../outside-windows/auth-load-error.ts'
import { authWindowTitle, holdAuthWindowTitle } from './auth-window-title.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import {
  applyExternalBrowserIdentity,
  configureExternalBrowserSession,
  externalWindowOpenable,
} from '../outside-windows/external-browser.ts'
import {
  LoginAssistance,
  type AssistanceOptions,
  type AssistLoginCheckResult,
  type LoginAssistanceTools,
} from './login-assistance.ts'
import { bindExternalBrowserPopups } from '../outside-windows/external-popups.ts'
import { fittingSize } from '../outside-windows/window-size.ts'
import { PLATFORM_PUBLISH_PAGES } from '../manual-pages/page-addresses.ts'
import { parseSecureAddress } from '../../core/outside-address.ts'
import { outsideWebPreferences } from '../outside-windows/outside-web-preferences.ts'
import { platformCookies, type LoginVerification } from '../login-rules/login-recognition.ts'
import { createPlatformNavigationPolicy } from '../login-rules/platform-navigation.ts'
import { PLATFORM_AUTH_TARGETS } from '../login-rules/platform-targets.ts'
import { bindPlatformWindowClose, followPopups } from '../outside-windows/platform-window-close.ts'
import {
  NO_ACCOUNT,
  outsideSessions,
  type OutsideSession,
} from '../outside-windows/outside-sessions.ts'
import { seedSessionCookies } from '../outside-windows/session-cookies.ts'
import { readVerifiedCookies } from './verified-cookies.ts'

export interface AuthWindowOptions {
  platformKey: PlatformKey
  /** Whose login it is to be, unless that account is new. */
  accountId?: string
  /** A stored login to begin with. */
  seedCookies?: readonly BrowserCookie[]
  onClosed?: () => void
  /** Hears of the first failure only. */
  onLoadError?: (error: AuthLoadError) => void
  /** With a task id, lets the service's assistance look at the page. */
  aiAssistRequest?: AssistanceOptions['requestAiAssist']
  aiAssistTaskId?: string
  onAiAssistTelemetry?: AssistanceOptions['onDiagnostic']
}

export interface AuthWindowInspection {
  /** Where the window is or was last; empty until its first page has arrived. */
  url: string
  cookies: BrowserCookie[]
  verification?: LoginVerification
  /** The server answered this address with an error. */
  errorPage?: true
}

/**
 * A login window. Its session outlives it until `dispose`, so that a login can still be read after the
 * user closed the window.
 */
export interface AuthWindowHandle {
  /** What the page went through, in counts and fixed words. */
  diagnostic(): Record<string, unknown>
  inspect(): Promise<AuthWindowInspection>
  assistLoginCheck?(): Promise<AssistLoginCheckResult | undefined>
  /** The account's own name on the platform. */
  profileName(): Promise<string | undefined>
  close(): void
  dispose(): Promise<void>
}

/** Asks the platform's own server about the login that a session holds. */
export interface LoginInspector {
  inspect(cookies: readonly BrowserCookie[]): Promise<LoginVerification | undefined>
  dispose(): void
}

export interface PageObservation {
  snapshot(): Record<string, unknown>
}

/** Who judges and watches what the windows show. */
export interface AuthWindowServices {
  /** Answers nothing for a platform whose server can't be asked. */
  createInspector(session: Session, platform: PlatformKey): LoginInspector | undefined
  readProfileName(
    session: Session,
    platform: PlatformKey,
    address: string,
  ): Promise<string | undefined>
  /** Follows where the page goes, and which of its requests and scripts fail. */
  observePage(platform: PlatformKey, page: WebContents, requests: WebRequest): PageObservation
  assistance: LoginAssistanceTools
}

/** Opens the window in which a user signs in to a platform, or in which a stored login is tried. */
export async function createPlatformAuthWindow(
  services: AuthWindowServices,
  options: AuthWindowOptions,
  { show = true } = {},
): Promise<AuthWindowHandle> {
  const { platformKey, accountId = NO_ACCOUNT, seedCookies = [] } = options
  const lent = await outsideSessions.borrow(accountId)
  const browserSession = lent.session
  const userAgent = configureExternalBrowserSession(
    browserSession,
    session.defaultSession.getUserAgent(),
  )
  let window: BrowserWindow | undefined
  try {
    await seedSessionCookies(browserSession, platformCookies(platformKey, seedCookies))
    window = openWindow(platformKey, browserSession, show)
    const observation = services.observePage(
      platformKey,
      window.webContents,
      browserSession.webRequest,
    )
    await applyExternalBrowserIdentity(browserSession, window.webContents, userAgent)
    if (show) window.show()
    return new PlatformAuthWindow({ services, options, lent, window, userAgent, observation, show })
  } catch (error) {
    window?.destroy()
    await lent.release()
    throw error
  }
}

const USUAL_SIZE = { width: 1024, height: 720, minWidth: 960, minHeight: 680 }

function openWindow(platform: PlatformKey, browserSession: Session, show: boolean): BrowserWindow {
  const window = new BrowserWindow({
    ...fittingSize(PLATFORM_AUTH_TARGETS[platform].loginWindow ?? USUAL_SIZE),
    show: false,
    title: authWindowTitle(platform),
    webPreferences: outsideWebPreferences(browserSession, { unattended: !show }),
  })
  window.setMenu(null)
  window.on('page-title-updated', (event) => {
    // The news may come from a page that has just gone.
    if (window.isDestroyed()) return
    holdAuthWindowTitle(event, (title) => window.setTitle(title), platform)
  })
  bindPlatformWindowClose(window)
  followPopups(window.webContents, bindPlatformWindowClose)
  return window
}

interface OpenedWindow {
  services: AuthWindowServices
  options: AuthWindowOptions
  lent: OutsideSession
  window: BrowserWindow
  userAgent: string
  observation: PageObservation
  show: boolean
}

class PlatformAuthWindow implements AuthWindowHandle {
  readonly assistLoginCheck: AuthWindowHandle['assistLoginCheck']

  private readonly services: AuthWindowServices
  private readonly options: AuthWindowOptions
  private readonly lent: OutsideSession
  private readonly window: BrowserWindow
  private readonly session: Session
  private readonly observation: PageObservation
  private readonly inspector: LoginInspector | undefined
  private readonly allow: (address: string) => boolean
  /** Aborts as soon as the window is on its way out. */
  private readonly closing = new AbortController()
  /** The address of the site's page that was there last; it outlasts the window. */
  private url = ''
  private errorPage = false
  private loadFailed = false
  private creatorEntryRequested = false

  constructor({ services, options, lent, window, userAgent, observation, show }: OpenedWindow) {
    const { platformKey, seedCookies = [], onClosed } = options
    const page = window.webContents
    this.services = services
    this.options = options
    this.lent = lent
    this.window = window
    this.session = lent.session
    this.observation = observation
    this.inspector = services.createInspector(this.session, platformKey)
    this.allow = createPlatformNavigationPolicy(this.session, platformKey)
    this.guardNavigation(page)
    this.followNavigation(page)
    bindExternalBrowserPopups(page, {
      parent: window,
      name: PLATFORM_PUBLISH_PAGES[platformKey].name,
      browserSession: this.session,
      userAgent,
      unattended: !show,
      allow: this.allow,
    })
    window.on('closed', () => {
      this.closing.abort()
      onClosed?.()
    })
    this.assistLoginCheck = this.createAssistance()
    const { loginUrl, entryUrl } = PLATFORM_AUTH_TARGETS[platformKey]
    this.load(seedCookies.length > 0 ? entryUrl : loginUrl)
  }

  diagnostic(): Record<string, unknown> {
    return this.observation.snapshot()
  }

  async inspect(): Promise<AuthWindowInspection> {
    const seen = await readVerifiedCookies(
      () => this.session.cookies.get({}),
      async (cookies) => this.inspector?.inspect(cookies),
    )
    if (seen.verification?.reason?.endsWith('_select_creator')) this.enterBackOffice()
    return { url: this.url, ...seen, ...(this.errorPage && { errorPage: true }) }
  }

  async profileName(): Promise<string | undefined> {
    return this.services.readProfileName(this.session, this.options.platformKey, this.url)
  }

  close(): void {
    this.closing.abort()
    if (!this.window.isDestroyed()) this.window.close()
  }

  async dispose(): Promise<void> {
    this.inspector?.dispose()
    // A page that hangs never lets its window close.
    if (!this.window.isDestroyed()) this.window.destroy()
    await this.lent.release()
  }

  private get isOpen(): boolean {
    return !this.closing.signal.aborted && !this.window.isDestroyed()
  }

  private load(address: string): void {
    this.window.loadURL(address).catch((error: unknown) => this.reportLoadError(error))
  }

  private guardNavigation(page: WebContents): void {
    const openable = (address: string) => externalWindowOpenable(address, this.allow)
    page.on('will-navigate', (event) => {
      if (openable(event.url)) return
      event.preventDefault()
      this.reportBlockedNavigation(event.url)
    })
    page.on('will-redirect', (event) => {
      if (openable(event.url)) return
      event.preventDefault()
      if (event.isMainFrame) this.reportBlockedNavigation(event.url)
    })
  }

  private followNavigation(page: WebContents): void {
    page.on('did-navigate', (_event, address, status) => {
      this.errorPage = status >= 400
      this.url = address
    })
    page.on('did-navigate-in-page', (_event, address, isMainFrame) => {
      if (isMainFrame) this.url = address
    })
    page.on('did-fail-load', (_event, errorCode, netError, _address, isMainFrame) => {
      if (isMainFrame) this.reportLoadError({ errorCode, netError })
    })
  }

  private reportLoadError(error: unknown): void {
    // Pages redirect and users go elsewhere while something loads.
    if (isAbortedLoad(error)) return
    const { networkCode: netError, errorCode } = safeAuthLoadErrorDetails(error)
    this.report({ ...(errorCode && { errorCode }), ...(netError && { netError }) })
  }

  private reportBlockedNavigation(address: string): void {
    const target = navigationTarget(address)
    this.report({ code: 'AUTH_NAVIGATION_BLOCKED', ...(target && { target }) })
  }

  private report(error: AuthLoadError): void {
    // The engine reports the load of a refused address as failed, too.
    if (this.loadFailed || !this.isOpen) return
    this.loadFailed = true
    this.options.onLoadError?.(error)
  }

  /**
   * After a login Sohu may rest on a page that never asks which account to use. The creator's home does:
   * it takes the only one or lets the user choose.
   */
  private enterBackOffice(): void {
    const { backend, entryUrl } = PLATFORM_AUTH_TARGETS[this.options.platformKey]
    if (this.creatorEntryRequested || !this.isOpen) return
    const page = this.window.webContents
    const resting = parseSecureAddress(page.getURL())
    const atRoot = resting?.hostname === backend && resting.pathname === '/'
    if (!atRoot || page.isLoadingMainFrame()) return
    this.creatorEntryRequested = true
    this.load(entryUrl)
  }

  private createAssistance(): AuthWindowHandle['assistLoginCheck'] {
    const { platformKey, aiAssistRequest, aiAssistTaskId, onAiAssistTelemetry } = this.options
    const { assistance: tools } = this.services
    if (!aiAssistRequest || !aiAssistTaskId) return undefined
    const assistance = new LoginAssistance(
      this.window,
      tools,
      {
        channel: 'probe',
        targetKey: platformKey,
        taskId: aiAssistTaskId,
        requestAiAssist: aiAssistRequest,
        onDiagnostic: onAiAssistTelemetry,
      },
      this.closing.signal,
    )
    return () => assistance.check()
  }
}
