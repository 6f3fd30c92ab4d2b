import { Menu, type BrowserWindow, type MenuItemConstructorOptions } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { confirmLeaving, confirmQualification, tellPageFailure } from './platform-page-dialogs.ts'
import { platformPageOpenError } from './platform-page-failures.ts'
import { loadPlatformPage, reloadPlatformPage } from './platform-page-load.ts'
import {
  BILIBILI_QUALIFICATION_URL,
  PLATFORM_PUBLISH_PAGES,
  platformHome,
} from './page-addresses.ts'

export interface PlatformPageMenuOptions {
  window: BrowserWindow
  platformKey: PlatformKey
  accountName: string
  /** Which addresses the platform's windows may show. */
  allow: (address: string) => boolean
  ended: AbortSignal
  onFailure: (code: string, action: 'openPublisher' | 'openQualification') => void
}

/** Gives a platform's window its menu, by which the user finds the way back from wherever the pages lead. */
export function bindPlatformPageMenu(options: PlatformPageMenuOptions): void {
  const { window, platformKey } = options
  const menu = new PlatformPageMenu(options)
  window.setMenu(Menu.buildFromTemplate(platformPageNavigation(platformKey, menu)))
  window.setMenuBarVisibility(true)
}

interface PlatformPageActions {
  navigate: (address: string) => unknown
  back: () => void
  reload: () => unknown
  close: () => void
  openQualification: () => unknown
}

/** Leads to fixed addresses of our own, never to one that a page has named. */
function platformPageNavigation(
  platform: PlatformKey,
  { navigate, back, reload, close, openQualification }: PlatformPageActions,
): MenuItemConstructorOptions[] {
  const isBilibili = platform === 'bilibili'
  const item = (id: string, label: string, click: () => unknown) => ({
    id,
    label,
    click: () => void click(),
  })
  return [
    item('vyr-back', '返回上一页', back),
    item('vyr-home', '平台首页', () => navigate(platformHome(platform))),
    ...(isBilibili ? [item('vyr-qualification', '转正答题', openQualification)] : []),
    item('vyr-editor', isBilibili ? '返回专栏发布页' : '返回发布页', () =>
      navigate(PLATFORM_PUBLISH_PAGES[platform].address),
    ),
    item('vyr-reload', '刷新页面', reload),
    item('vyr-close', '关闭窗口', close),
  ]
}

class PlatformPageMenu implements PlatformPageActions {
  private readonly options: PlatformPageMenuOptions
  /** The latest way that the window was sent. */
  private latest: AbortController | undefined
  /** The window is being sent away from its page, so an objection of the page is the user's to judge. */
  private isLeaving = false
  private asksAboutExam = false

  constructor(options: PlatformPageMenuOptions) {
    this.options = options
    const { window } = options
    const page = window.webContents
    page.on('did-finish-load', () => (this.isLeaving = false))
    page.on('will-prevent-unload', (event) => {
      // Whatever the page itself began stays under its own protection.
      if (event.defaultPrevented || !this.isLeaving) return
      this.isLeaving = false
      if (confirmLeaving(window)) event.preventDefault()
      else this.latest?.abort()
    })
  }

  readonly navigate = (address: string): Promise<void> =>
    this.go(address, (signal) => loadPlatformPage(this.options.window, address, { signal }))

  readonly back = (): void => {
    const { navigationHistory } = this.options.window.webContents
    if (!navigationHistory.canGoBack()) return
    this.leave()
    navigationHistory.goBack()
  }

  readonly reload = async (): Promise<void> => {
    const { webContents } = this.options.window
    const address = webContents.getURL()
    if (!address.includes('#')) return this.navigate(address)
    // Sent to an address with a "#" part that it already shows, a browser stays on the page.
    return this.go(address, (signal) => reloadPlatformPage(webContents, signal))
  }

  readonly close = (): void => this.options.window.close()

  readonly openQualification = async (): Promise<void> => {
    const { window, accountName, ended } = this.options
    if (this.asksAboutExam) return
    this.asksAboutExam = true
    const agreed = await confirmQualification(window, accountName, ended).catch(() => false)
    this.asksAboutExam = false
    if (agreed) await this.navigate(BILIBILI_QUALIFICATION_URL)
  }

  private async go(address: string, load: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { allow, ended } = this.options
    if (ended.aborted || !allow(address)) return
    const overtaken = this.leave()
    const signal = AbortSignal.any([overtaken, ended])
    try {
      await load(signal)
    } catch (error) {
      if (!signal.aborted) this.tellFailure(error, address)
    }
    if (!overtaken.aborted) this.isLeaving = false
  }

  private leave(): AbortSignal {
    // One that is still finding its way would lead the user off the new one.
    this.latest?.abort()
    this.latest = new AbortController()
    this.isLeaving = true
    return this.latest.signal
  }

  private tellFailure(error: unknown, address: string): void {
    const { window, onFailure } = this.options
    const purpose = address === BILIBILI_QUALIFICATION_URL ? 'qualification' : 'editor'
    const { code, message } = platformPageOpenError(error, { purpose })
    onFailure(code, purpose === 'qualification' ? 'openQualification' : 'openPublisher')
    tellPageFailure(window, message)
  }
}
