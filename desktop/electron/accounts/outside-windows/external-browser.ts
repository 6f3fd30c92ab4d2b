import type { Debugger, Session, WebContents } from 'electron'
import { VERIFICATION_SERVICES } from '../../core/settings/outside-services.ts'
import {
  chromeUserAgentMetadata,
  clientHintPlatform,
  externalBrowserUserAgent,
  rewriteExternalRequestHeaders,
} from './external-browser-identity.ts'
import { isWithinDomains, parseSecureAddress } from '../../core/outside-address.ts'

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
  // Without it queries are told that all is granted: security checks fail a browser that refuses them.
  session.setPermissionCheckHandler(null)
  session.on('will-download', (event) => event.preventDefault())
  return plain
}

/** Lets every https request of the session tell of the same browser as its pages do. */
export function installExternalBrowserHeaders(
  session: Pick<Session, 'webRequest'>,
  userAgent: string,
): void {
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
