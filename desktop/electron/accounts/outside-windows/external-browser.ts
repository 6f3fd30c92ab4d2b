import { app, BrowserWindow, type Debugger, type Session, type WebContents } from 'electron'
import { VERIFICATION_SERVICES } from '../../core/settings/outside-services.ts'
import {
  chromeUserAgentMetadata,
  clientHintPlatform,
  externalBrowserUserAgent,
  rewriteExternalRequestHeaders,
} from './external-browser-identity.ts'
import { isWithinDomains, parseSecureAddress } from '../../core/outside-address.ts'
import { outsideWebPreferences } from './outside-web-preferences.ts'

/**
 * The policy of every window that shows an outside site. Sites turn away a browser that names the
 * runtime, or whose headers and scripts tell different stories.
 */

const LANGUAGES = 'zh-CN,zh'

/** Captcha and risk checks, with everything below them; every platform may send people there. */
const SECURITY_VERIFICATION_DOMAINS: readonly string[] = VERIFICATION_SERVICES

export function allowedSecurityNavigation(address: string): boolean {
  const url = parseSecureAddress(address)
  return url !== undefined && isWithinDomains(url.hostname, SECURITY_VERIFICATION_DOMAINS)
}

/** Whether an outside window may open or go to an address. `allow` knows what its site may show. */
export function externalWindowOpenable(
  address: string,
  allow: (address: string) => boolean,
): boolean {
  return (
    address === '' ||
    address === 'about:blank' ||
    allow(address) ||
    allowedSecurityNavigation(address)
  )
}

/** Sets up a fresh session for an outside site and answers the user agent that it shows from now on. */
export function configureExternalBrowserSession(
  session: Pick<
    Session,
    'setUserAgent' | 'setPermissionRequestHandler' | 'setPermissionCheckHandler' | 'on'
  >,
  userAgent: string,
): string {
  const plain = externalBrowserUserAgent(userAgent)
  session.setUserAgent(plain, LANGUAGES)
  session.setPermissionRequestHandler((_page, _permission, answer) => answer(false))
  // Queries keep the engine's own answers: security checks fail a browser that refuses them all.
  session.setPermissionCheckHandler(null)
  session.on('will-download', (event) => event.preventDefault())
  return plain
}

/** A session has one hook for outgoing headers, however many windows it shows. */
const rewrittenSessions = new WeakSet<object>()

/** Lets every https request of the session tell of the same browser as its pages do. */
export function installExternalBrowserHeaders(
  session: Pick<Session, 'webRequest'>,
  userAgent: string,
): void {
  if (rewrittenSessions.has(session)) return
  rewrittenSessions.add(session)
  const plain = externalBrowserUserAgent(userAgent)
  session.webRequest.onBeforeSendHeaders({ urls: ['https://*/*'] }, (request, answer) =>
    answer({ requestHeaders: rewriteExternalRequestHeaders(request.requestHeaders, plain) }),
  )
}

/** The page of an outside window, as far as its identity is concerned. */
export interface IdentifiedPage extends Pick<WebContents, 'getURL' | 'getUserAgent' | 'loadURL'> {
  readonly debugger?: Pick<Debugger, 'isAttached' | 'attach' | 'sendCommand'>
}

/** Must have finished before the page loads its first outside address. Answers the user agent. */
export async function applyExternalBrowserIdentity(
  session: Pick<Session, 'setUserAgent' | 'webRequest'>,
  page: IdentifiedPage,
  userAgent = page.getUserAgent(),
  { preloadBlank = true } = {},
): Promise<string> {
  const plain = externalBrowserUserAgent(userAgent)
  session.setUserAgent(plain, LANGUAGES)
  if (!page.debugger) return plain
  // A page without any document would never answer the override.
  if (preloadBlank && !page.getURL()) await page.loadURL('about:blank')
  if (page.getURL()) await overrideIdentity(page.debugger, plain)
  installExternalBrowserHeaders(session, plain)
  return plain
}

async function overrideIdentity(
  client: NonNullable<IdentifiedPage['debugger']>,
  userAgent: string,
): Promise<void> {
  if (!client.isAttached()) client.attach('1.3')
  await client.sendCommand('Emulation.setUserAgentOverride', {
    userAgent,
    acceptLanguage: LANGUAGES,
    platform: clientHintPlatform(userAgent),
    userAgentMetadata: chromeUserAgentMetadata(userAgent),
  })
}

export interface ExternalPopupOptions {
  /** The top window; popups of popups belong to it too. */
  parent: BrowserWindow
  browserSession: Session
  userAgent: string
  /** Nobody will ever see the top window, so nobody sees its popups. */
  unattended?: boolean
  /** The top window works by itself. */
  automated?: boolean
  /** Which addresses the site may show. */
  allow: (address: string) => boolean
  /** Hears of every window that was refused for its address. */
  onDeny?: (address: string) => void
  /** True when the owner shows the address in its own window; then the popup doesn't. */
  onNavigate?: (address: string) => boolean
}

/**
 * Holds the popups of a page, and theirs to any depth, to what the page itself may show. The page's own
 * navigations are its owner's to guard.
 */
export function bindExternalBrowserPopups(page: WebContents, options: ExternalPopupOptions): void {
  const { parent, browserSession, userAgent, allow, onDeny, onNavigate = () => false } = options
  const openable = (address: string) => externalWindowOpenable(address, allow)
  const { unattended = false, automated } = options
  // The scripts of a popup read the application's user agent, whatever its session says.
  app.userAgentFallback = externalBrowserUserAgent(app.userAgentFallback)

  page.setWindowOpenHandler(({ url }) => {
    if (!openable(url)) {
      onDeny?.(url)
      return { action: 'deny' }
    }
    if (onNavigate(url)) return { action: 'deny' }
    return {
      action: 'allow',
      overrideBrowserWindowOptions: {
        parent,
        width: 480,
        height: 720,
        show: false,
        webPreferences: outsideWebPreferences(browserSession, { unattended, automated }),
      },
    }
  })

  page.on('did-create-window', (child) => {
    child.setMenuBarVisibility(false)
    // Only somebody who works in the page has asked for its popup.
    if (!unattended) {
      if (BrowserWindow.fromWebContents(page)?.isFocused()) child.show()
      else child.showInactive()
    }
    const popup = child.webContents
    // A popup that shows nothing yet keeps to the identity of its session.
    applyExternalBrowserIdentity(browserSession, popup, userAgent, { preloadBlank: false }).catch(
      () => {},
    )
    popup.on('will-navigate', (event) => {
      if (!openable(event.url) || onNavigate(event.url)) event.preventDefault()
    })
    popup.on('will-redirect', (event) => {
      if (!openable(event.url) || (event.isMainFrame && onNavigate(event.url))) {
        event.preventDefault()
      }
    })
    bindExternalBrowserPopups(popup, options)
  })
}
