import { Menu, type BrowserWindow, type MenuItemConstructorOptions } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { confirmLeaving, confirmQualification, tellPageFailure } from './platform-page-dialogs.ts'
import { platformPageOpenError } from './platform-page-failures.ts'
import { loadPlatformPage, reloadPlatformPage } from './platform-page-load.ts'
import { PLATFORM_PUBLISH_PAGES, platformHome } from './page-addresses.ts'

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
  const { address, qualification, wayBack = '返回发布页' } = PLATFORM_PUBLISH_PAGES[platform]
  const item = (id: string, label: string, click: () => unknown) => ({
    id,
    label,
    click: () => void click(),
  })
  return [
    item('vyr-back', '返回上一页', back),
    item('vyr-home', '平台首页', () => navigate(platformHome(platform))),
    ...(qualification ? [item('vyr-qualification', '转正答题', openQualification)] : []),
    item('vyr-editor', wayBack, () => navigate(address)),
    item('vyr-reload', '刷新页面', reload),
    item('vyr-close', '关闭窗口', close),
  ]
}

class PlatformPageMenu implements PlatformPageActions {
  private readonly options: PlatformPageMenuOptions
  /** The latest way that the window was sent, or the question whether to go it. */
  private latest: AbortController | undefined
  /**
   * Sends the window that way again. It is there while the window is being sent away from its page, so
   * that an objection of the page is the user's to judge.
   */
  private leaveAgain: (() => unknown) | undefined
  /** The user has heard of the objection and wants to leave all the same. */
  private mayLeave = false
  /** Where in the history the way back has begun. */
  private leftIndex = 0
  private asksAboutExam = false

  constructor(options: PlatformPageMenuOptions) {
    this.options = options
    const { window } = options
    const page = window.webContents
    page.on('did-finish-load', () => this.arrive())
    page.on('did-navigate-in-page', () => {
      // The way back may lead no further. An editor that only rewrites its address keeps its place in the history.
      if (
        this.leaveAgain === this.back &&
        page.navigationHistory.getActiveIndex() < this.leftIndex
      ) {
        this.arrive()
      }
    })
    page.on('will-prevent-unload', (event) => {
      // Whatever the page itself began stays under its own protection.
      if (event.defaultPrevented || !this.leaveAgain) return
      if (this.mayLeave) event.preventDefault()
      else void this.askToLeave(this.leaveAgain)
    })
  }

  readonly navigate = (address: string): Promise<void> =>
    this.go(address, {
      load: (signal) => loadPlatformPage(this.options.window, address, { signal }),
      again: () => this.navigate(address),
    })

  readonly back = (): void => {
    const { navigationHistory } = this.options.window.webContents
    if (!navigationHistory.canGoBack()) return
    this.leftIndex = navigationHistory.getActiveIndex()
    this.leave(this.back)
    navigationHistory.goBack()
  }

  readonly reload = async (): Promise<void> => {
    const { webContents } = this.options.window
    const address = webContents.getURL()
    if (!address.includes('#')) return this.navigate(address)
    // Sent to an address with a "#" part that it already shows, a browser stays on the page.
    return this.go(address, {
      load: (signal) => reloadPlatformPage(webContents, signal),
      again: this.reload,
    })
  }

  readonly close = (): void => this.options.window.close()

  readonly openQualification = async (): Promise<void> => {
    const { window, accountName, ended } = this.options
    const { qualification } = this
    if (this.asksAboutExam || !qualification) return
    this.asksAboutExam = true
    const agreed = await confirmQualification(window, accountName, ended).catch(() => false)
    this.asksAboutExam = false
    if (agreed) await this.navigate(qualification)
  }

  private get qualification(): string | undefined {
    return PLATFORM_PUBLISH_PAGES[this.options.platformKey].qualification
  }

  private async go(
    address: string,
    { load, again }: { load: (signal: AbortSignal) => Promise<void>; again: () => unknown },
  ): Promise<void> {
    const { allow, ended } = this.options
    if (ended.aborted || !allow(address)) return
    const overtaken = this.leave(again)
    const signal = AbortSignal.any([overtaken, ended])
    try {
      await load(signal)
    } catch (error) {
      if (!signal.aborted) this.tellFailure(error, address)
    }
    if (!overtaken.aborted) this.arrive()
  }

  private leave(again: () => unknown): AbortSignal {
    this.leaveAgain = again
    return this.replaceLatest()
  }

  private arrive(): void {
    this.leaveAgain = undefined
    this.mayLeave = false
  }

  /** The page can't wait for an answer without the whole client. So it stays, and is left a second time. */
  private async askToLeave(again: () => unknown): Promise<void> {
    const { window, ended } = this.options
    this.arrive()
    const overtaken = this.replaceLatest()
    const signal = AbortSignal.any([overtaken, ended])
    const agreed = await confirmLeaving(window, signal).catch(() => false)
    if (!agreed || signal.aborted) return
    this.mayLeave = true
    again()
  }

  /** One that is still finding its way would lead the user off the new one. */
  private replaceLatest(): AbortSignal {
    this.latest?.abort()
    this.latest = new AbortController()
    return this.latest.signal
  }

  private tellFailure(error: unknown, address: string): void {
    const { window, onFailure } = this.options
    const purpose = address === this.qualification ? 'qualification' : 'editor'
    const { code, message } = platformPageOpenError(error, { purpose })
    onFailure(code, purpose === 'qualification' ? 'openQualification' : 'openPublisher')
    tellPageFailure(window, message)
  }
}
