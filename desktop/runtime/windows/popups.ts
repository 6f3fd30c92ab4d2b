import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import { toHost } from '../session/scheme.ts'
import { parseWindowFeatures } from './window-features.ts'

export type WindowOpenHandler = Parameters<Electron.WebContents['setWindowOpenHandler']>[0]

/** A window that a page wants and the host allows. */
export interface AllowedPopup {
  details: Electron.HandlerDetails
  options: Electron.BrowserWindowConstructorOptions
  outlivesOpener: boolean
}

/** What every window has unless a page says otherwise; the browser lists it with the wishes. */
const USUAL_FEATURES = new Set(['menubar', 'toolbar', 'status', 'scrollbars', 'resizable'])

/**
 * Asks the host whether a page may open a window. Without a handler it may, as in Electron. `features` is
 * what the page itself has asked for, where that is known.
 */
export function askForWindow(
  handler: WindowOpenHandler | undefined,
  { url, windowName, windowFeatures }: Protocol.Page.WindowOpenEvent,
  opener: { url: string; session: Electron.Session; features: string | undefined },
): AllowedPopup | undefined {
  const { features = windowFeatures.filter((feature) => !USUAL_FEATURES.has(feature)).join(',') } =
    opener
  const wanted = parseWindowFeatures(features)
  const details: Electron.HandlerDetails = {
    url: toHost(url),
    frameName: windowName === '_blank' ? '' : windowName,
    features,
    disposition: wanted.width || wanted.height ? 'new-window' : 'foreground-tab',
    referrer: { url: opener.url, policy: 'strict-origin-when-cross-origin' },
  }
  const answer = handler?.(details) ?? { action: 'allow' }
  if (answer.action === 'deny') return undefined
  if (answer.createWindow) throw new Error('This runtime lets no host create popups by itself')
  const chosen = answer.overrideBrowserWindowOptions ?? {}
  return {
    details,
    options: {
      show: true,
      width: 800,
      height: 600,
      ...wanted,
      ...chosen,
      webPreferences: { session: opener.session, ...chosen.webPreferences },
    },
    outlivesOpener: answer.outlivesOpener ?? false,
  }
}
