import type { BrowserWindow } from 'electron'
import { isPublicLink } from '../answers/public-link.ts'
import { externalWindowOpenable } from '../../accounts/outside-windows/external-browser.ts'
import {
  bindExternalBrowserPopups,
  type ExternalPopupOptions,
} from '../../accounts/outside-windows/external-popups.ts'

const GESTURE_LIFE_MS = 1500

export interface NavigationGateOptions extends Pick<
  ExternalPopupOptions,
  'name' | 'browserSession' | 'userAgent' | 'allow' | 'unattended'
> {
  /** Shows an address in the system's browser, where nothing of the engine's login goes with it. */
  openReference: (address: string) => Promise<unknown>
  /** The page wanted to leave the engine by itself. */
  onBlocked: () => void
}

/** Keeps a window on its engine. Only a source that the user has just clicked opens, and outside. */
export function gateNavigation(window: BrowserWindow, options: NavigationGateOptions): void {
  const { openReference, onBlocked, ...popups } = options
  const contents = window.webContents
  const isOpenable = (address: string) => externalWindowOpenable(address, options.allow)

  let gestureAt = 0
  contents.on('input-event', (_event, input) => {
    if (isGesture(input)) gestureAt = Date.now()
  })
  const openOutside = (address: string): boolean => {
    if (!isPublicLink(address) || Date.now() - gestureAt > GESTURE_LIFE_MS) return false
    gestureAt = 0
    openReference(new URL(address).href).catch(() => {})
    return true
  }

  bindExternalBrowserPopups(contents, { ...popups, parent: window, onDeny: openOutside })
  contents.on('will-navigate', (event) => {
    if (isOpenable(event.url)) return
    event.preventDefault()
    if (!openOutside(event.url)) onBlocked()
  })
  contents.on('will-redirect', (event) => {
    if (!event.isMainFrame || isOpenable(event.url)) return
    event.preventDefault()
    onBlocked()
  })
  // A page that objects to being left would silently refuse every load and the user's own close.
  contents.on('will-prevent-unload', (event) => event.preventDefault())
}

function isGesture({ type, modifiers = [], key }: Electron.InputEvent & { key?: string }): boolean {
  if (type === 'mouseUp') return true
  return (
    (type === 'keyDown' || type === 'rawKeyDown') &&
    key === 'Enter' &&
    !modifiers.includes('isautorepeat')
  )
}
