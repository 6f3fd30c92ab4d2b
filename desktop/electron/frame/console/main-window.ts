import { join } from 'node:path'
import { BrowserWindow, screen, shell, type WebContents } from 'electron'
import { APP_ORIGIN, externalLink, isRendererNavigation } from '../../core/console-address.ts'
import { after } from '../../core/timers.ts'
import type { DesktopConfiguration } from '../app-configuration.ts'
import { mainWindowLayout } from './main-window-layout.ts'

/** What the host's channels learn of a window's life. */
export interface WindowLifecycle {
  /** Ends the window's login in every channel. */
  detach(windowId: number): void
  /** The page process was lost: as above, but the diagnostics keep the window's record. */
  pageLost(windowId: number, details: { reason: string; exitCode: number }): void
  preloadFailed(windowId: number): void
  unresponsive(windowId: number): void
}

export interface MainWindowOptions {
  configuration: Pick<DesktopConfiguration, 'displayName' | 'devUrl' | 'apiBase'>
  packaged: boolean
  /** The folder of the host's own modules. */
  moduleFolder: string
  allowedSenders: Set<number>
  lifecycle: WindowLifecycle
  show?: boolean
}

/** The console's ground in its dark theme, which is the default: `--canvas` of its tokens. */
const GROUND = '#111618'

/** Only the number tells: a load that is stopped after its document came has no name. */
const LOAD_ABORTED = -3

/** So that a page which dies as soon as it loads leaves the computer some rest. */
const RELOAD_PAUSE_MS = 2000

/** Opens a window with the console, the only kind whose page may call the host. */
export async function createMainWindow({
  configuration,
  packaged,
  moduleFolder,
  allowedSenders,
  lifecycle,
  show = true,
}: MainWindowOptions): Promise<BrowserWindow> {
  const { displayName, devUrl, apiBase } = configuration
  const window = new BrowserWindow({
    ...mainWindowLayout(screen.getDisplayNearestPoint(screen.getCursorScreenPoint()).workArea),
    show,
    title: displayName,
    icon: join(moduleFolder, 'assets/icon.png'),
    autoHideMenuBar: true,
    backgroundColor: GROUND,
    webPreferences: {
      preload: join(moduleFolder, 'preload.cjs'),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      webSecurity: true,
      webviewTag: false,
    },
  })
  const { id } = window.webContents
  keepOnScreen(window)
  if (packaged) window.on('page-title-updated', (event) => event.preventDefault())

  allowedSenders.add(id)
  window.once('closed', () => {
    lifecycle.detach(id)
    allowedSenders.delete(id)
  })
  reportLifecycle(window, id, lifecycle)
  window.setMenuBarVisibility(false)
  keepToConsole(window.webContents, apiBase, devUrl)

  await window.loadURL(devUrl ?? `${APP_ORIGIN}/`).catch((error: NodeJS.ErrnoException) => {
    // An expired login sends the console to its sign-in page, maybe before the first one is complete.
    if (error.errno !== LOAD_ABORTED || window.isDestroyed()) throw error
  })
  // Some systems start applications with their first window hidden; the user asked to see this one.
  if (show && !window.isDestroyed()) window.show()
  return window
}

/** Moves the window back when its screen shrinks or goes away. */
function keepOnScreen(window: BrowserWindow): void {
  const adjust = (): void => {
    if (window.isDestroyed()) return
    const bounds = window.getBounds()
    const { workArea } = screen.getDisplayMatching(bounds)
    const { minWidth, minHeight, ...place } = mainWindowLayout(workArea, bounds)
    window.setMinimumSize(minWidth, minHeight)
    if (!window.isMaximized() && !window.isFullScreen()) window.setBounds(place)
  }
  screen.on('display-metrics-changed', adjust)
  screen.on('display-removed', adjust)
  window.once('closed', () => {
    screen.off('display-metrics-changed', adjust)
    screen.off('display-removed', adjust)
  })
}

function reportLifecycle(window: BrowserWindow, id: number, lifecycle: WindowLifecycle): void {
  const { webContents } = window
  webContents.on('render-process-gone', (_event, { reason, exitCode }) => {
    lifecycle.pageLost(id, { reason, exitCode })
    // Nothing else brings the console back, and without it no daily plan begins.
    after(RELOAD_PAUSE_MS, () => {
      if (!window.isDestroyed() && webContents.isCrashed()) webContents.reload()
    })
  })
  webContents.on('preload-error', () => lifecycle.preloadFailed(id))
  window.on('unresponsive', () => lifecycle.unresponsive(id))
  // A full load of the sign-in page ends every login; a change of route inside the console doesn't.
  webContents.on('did-navigate', (_event, address) => {
    if (URL.canParse(address) && new URL(address).pathname === '/login') lifecycle.detach(id)
  })
}

/** The page stays a page of the console; every other address is for the system's browser, or nobody. */
function keepToConsole(contents: WebContents, apiBase: string, devUrl: string | undefined): void {
  const openOutside = (address: string): void => {
    const link = externalLink(address, apiBase, devUrl)
    if (link) shell.openExternal(link).catch(() => console.error('无法打开外部链接'))
  }
  contents.setWindowOpenHandler(({ url }) => {
    if (isRendererNavigation(url, devUrl)) {
      contents.loadURL(url).catch(() => console.error('无法打开页面'))
    } else {
      openOutside(url)
    }
    return { action: 'deny' }
  })
  contents.on('will-navigate', (details) => {
    if (isRendererNavigation(details.url, devUrl)) return
    details.preventDefault()
    openOutside(details.url)
  })
  contents.on('will-redirect', (details) => {
    if (!isRendererNavigation(details.url, devUrl)) details.preventDefault()
  })
}
