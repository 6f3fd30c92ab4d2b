import { BrowserWindow, type Session } from 'electron'
import { outsideWebPreferences } from '../../../accounts/outside-windows/outside-web-preferences.ts'
import { fittingSize } from '../../../accounts/outside-windows/window-size.ts'
import { contentArea } from '../input/content-area.ts'
import {
  bindPlatformWindowClose,
  followPopups,
} from '../../../accounts/outside-windows/platform-window-close.ts'

/** Creates the window hidden: nobody sees it before it has its identity and knows its account. */
export function createNativeWindow(name: string, session: Session, show: boolean): BrowserWindow {
  const window = new BrowserWindow({
    ...fittingSize({ width: 1200, height: 900 }),
    show: false,
    title: `${name} · 自动发布 · 核对账号后确认发布`,
    webPreferences: outsideWebPreferences(session, { unattended: !show, automated: true }),
  })
  window.setMenuBarVisibility(false)
  // The title tells the user what this window is for, whatever the page calls itself.
  window.on('page-title-updated', (event) => event.preventDefault())
  // Measured as long as it can be.
  contentArea(window)
  window.on('resize', () => contentArea(window))
  bindPlatformWindowClose(window)
  followPopups(window.webContents, bindPlatformWindowClose)
  return window
}
