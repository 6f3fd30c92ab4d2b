import { EventEmitter, once } from 'node:events'
import { setImmediate } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import { app } from './app.ts'
import type { ProtocolSession } from './browser.ts'
import type { DocumentRequest, RegisteredContents } from './contents-registry.ts'
import { createEvent } from './event.ts'
import { attachIpc, sendToPage } from './ipc.ts'
import { nativeImage } from './native-image.ts'
import { Navigation } from './navigation.ts'
import { followConsole } from './page-console.ts'
import { PageDebugger } from './page-debugger.ts'
import { PageHistory } from './page-history.ts'
import {
  describeKey,
  isKeyboardInput,
  keyCommand,
  mouseCommand,
  type HostInput,
} from './page-input.ts'
import { runScript } from './page-script.ts'
import { followTitle } from './page-title.ts'
import { askForWindow, type AllowedPopup, type WindowOpenHandler } from './popups.ts'
import { toPage } from './scheme.ts'
import type { SessionStandIn } from './session.ts'
import { settings } from './settings.ts'
import { listenToTarget, refuseTarget, type PageTarget } from './targets.ts'
import { PageFrames } from './web-frame.ts'

export interface WebContentsParts {
  session: SessionStandIn
  preload: string | undefined
  target: Promise<PageTarget>
  /** The address that the page was opened with, when another page did it. */
  openedAt: string | undefined
  /** Shows a window that this page has opened and the host allows. */
  openPopup: (popup: AllowedPopup, target: PageTarget) => void
  closed: () => void
  /** Whether its window has the focus. */
  isFocused: () => boolean
}

/** After this long without a reaction a page counts as hung. */
const REACTION_LIMIT_MS = 5_000

let lastId = 0
const contentsInUse = new Map<number, WebContentsStandIn>()

/** The page of a window. What is asked of it before the browser has made it waits until then. */
export class WebContentsStandIn
  extends EventEmitter
  implements RegisteredContents, WebContentsInterface
{
  readonly id = ++lastId
  readonly session: SessionStandIn
  readonly debugger: PageDebugger
  readonly navigationHistory: PageHistory
  backgroundThrottling = true

  private readonly parts: WebContentsParts
  private readonly frames = new PageFrames(this)
  private readonly navigation: Navigation
  private readonly ready: Promise<ProtocolSession>
  /** The same, for what is lost rather than kept until the page is there. */
  private page: ProtocolSession | undefined
  private windowOpenHandler: WindowOpenHandler | undefined
  private wantedPopup: AllowedPopup | undefined
  private userAgent: string | undefined
  private title = ''
  private crashed = false
  private destroyed = false
  private hung = false
  /**
   * Settles when the page has taken all input so far. The browser first looks for the frame below a
   * click, and text sent meanwhile would arrive before it.
   */
  private entered: Promise<unknown> = Promise.resolve()
  private developerTools = false

  constructor(parts: WebContentsParts) {
    super()
    this.setMaxListeners(0)
    this.parts = parts
    this.session = parts.session
    this.navigationHistory = new PageHistory({
      ask: (command) => this.tell(command),
      move: (command) => this.move(command),
      startsBlank: parts.openedAt === undefined,
    })
    this.navigation = new Navigation(this, this.frames, this.navigationHistory)
    this.ready = parts.target.then((target) => this.prepare(target))
    this.ready.catch(() => {}) // closed before it was there
    this.frames.main.scripts = { page: this.ready }
    this.debugger = new PageDebugger(async () => {
      await this.ready
      const { browser, id: targetId } = await parts.target
      const options = { targetId, flatten: true }
      const { sessionId } = await browser.root.send('Target.attachToTarget', options)
      return { browser, session: browser.session(sessionId) }
    })
    contentsInUse.set(this.id, this)
    app.emit('web-contents-created', createEvent(), this)
  }

  get mainFrame(): Electron.WebFrameMain {
    return this.frames.main.shown
  }

  // Loading

  loadURL(url: string): Promise<void> {
    this.mustLive()
    return this.navigation.load(url, async () => {
      const page = await this.ready
      await page.send('Page.navigate', { url: toPage(url) })
    })
  }

  reload(): void {
    this.move((page) => page.send('Page.reload'))
  }

  reloadIgnoringCache(): void {
    this.move((page) => page.send('Page.reload', { ignoreCache: true }))
  }

  stop(): void {
    this.tell((page) => page.send('Page.stopLoading'))
  }

  getURL(): string {
    this.mustLive()
    return this.navigation.url
  }

  getTitle(): string {
    this.mustLive()
    return this.title
  }

  isLoading(): boolean {
    this.mustLive()
    return this.navigation.isLoading
  }

  isLoadingMainFrame(): boolean {
    this.mustLive()
    return this.navigation.isLoadingMainFrame
  }

  /** Asked by the request gate. */
  allowsDocument(request: DocumentRequest): boolean {
    return this.navigation.allows(request)
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.mustLive()
    this.windowOpenHandler = handler
  }

  // Scripts

  async executeJavaScript(code: string, userGesture?: boolean): Promise<unknown> {
    const page = await this.loadedPage()
    return runScript(page, { code, userGesture })
  }

  /** Answers what the last script ends with. */
  async executeJavaScriptInIsolatedWorld(
    worldId: number,
    scripts: Electron.WebSource[],
    userGesture?: boolean,
  ): Promise<unknown> {
    const page = await this.loadedPage()
    // The browser answers the same world for the same name as long as the document lives.
    const { executionContextId: contextId } = await page.send('Page.createIsolatedWorld', {
      frameId: (await this.parts.target).id,
      worldName: `isolated-${worldId}`,
    })
    let answer: unknown
    for (const { code } of scripts) answer = await runScript(page, { code, userGesture, contextId })
    return answer
  }

  send(channel: string, ...args: unknown[]): void {
    this.mustLive()
    if (this.page) sendToPage(this.page, channel, args)
  }

  // Input and looks

  sendInputEvent(input: HostInput): void {
    const event = createEvent()
    if (isKeyboardInput(input)) {
      this.emit('before-input-event', event, describeKey(input))
      if (event.defaultPrevented) return
      void this.enter((page) => page.send('Input.dispatchKeyEvent', keyCommand(input)))
      return
    }
    this.emit('before-mouse-event', event, input)
    if (event.defaultPrevented) return
    const command = mouseCommand(input)
    if (command) void this.enter((page) => page.send('Input.dispatchMouseEvent', command))
    if (input.type === 'contextMenu' || (input.type === 'mouseUp' && input.button === 'right')) {
      const { x, y } = input
      this.emit('context-menu', createEvent(), {
        x,
        y,
        frame: this.mainFrame,
        pageURL: this.getURL(),
      })
    }
  }

  async insertText(text: string): Promise<void> {
    await this.enter((page) => page.send('Input.insertText', { text }))
  }

  selectAll(): void {
    this.edit('selectAll')
  }

  delete(): void {
    this.edit('delete')
  }

  async capturePage(area?: Electron.Rectangle): Promise<Electron.NativeImage> {
    this.mustLive()
    const page = await this.ready
    if (this.crashed) return nativeImage.createEmpty()
    const { data } = await page.send('Page.captureScreenshot', { optimizeForSpeed: true })
    const image = nativeImage.createFromBuffer(Buffer.from(data, 'base64'))
    return area ? image.crop(area) : image
  }

  focus(): void {
    this.tell((page) => page.send('Page.bringToFront'))
  }

  isFocused(): boolean {
    this.mustLive()
    return this.parts.isFocused()
  }

  getUserAgent(): string {
    return this.userAgent ?? this.session.getUserAgent()
  }

  setUserAgent(userAgent: string): void {
    this.userAgent = userAgent
    this.tell((page) => page.send('Emulation.setUserAgentOverride', { userAgent }))
  }

  setBackgroundThrottling(allowed: boolean): void {
    this.backgroundThrottling = allowed
  }

  /** Pages keep their size here: coordinates would otherwise differ from Electron's. */
  getZoomFactor(): number {
    this.mustLive()
    return 1
  }

  setZoomFactor(): void {}

  isDevToolsOpened(): boolean {
    return this.developerTools
  }

  openDevTools(): void {
    this.developerTools = true
    this.emit('devtools-opened', createEvent())
  }

  inspectElement(): void {
    if (!this.developerTools) this.openDevTools()
  }

  // The end

  isCrashed(): boolean {
    this.mustLive()
    return this.crashed
  }

  forcefullyCrashRenderer(): void {
    this.tell((page) => page.send('Page.crash'))
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  /** Closes the window too. The page is only asked when the host wants that. */
  close({ waitForBeforeUnload }: Electron.CloseOpts = { waitForBeforeUnload: false }): void {
    if (!waitForBeforeUnload) {
      this.mustLive()
      this.destroy()
      return
    }
    this.tell(async (page) => {
      // Browsers ignore objections of pages that nobody has touched, Electron does not. A page on
      // its way to another address answers nothing.
      if (!this.navigation.isLoadingMainFrame) {
        const touch = page.send('Runtime.evaluate', { expression: '0', userGesture: true })
        await this.awaitReaction(touch).catch(() => {})
      }
      await page.send('Page.close')
    })
  }

  /** The page goes without being asked, at once for the host and soon for the browser. */
  destroy(): void {
    void this.parts.target
      .then(({ browser, id }) => browser.root.send('Target.closeTarget', { targetId: id }))
      .catch(() => {})
    this.end()
  }

  private end(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.page = undefined
    contentsInUse.delete(this.id)
    this.navigation.end()
    this.frames.close()
    this.debugger.detach()
    this.emit('destroyed', createEvent())
    this.parts.closed()
  }

  private mustLive(): void {
    if (this.destroyed) throw new TypeError('Object has been destroyed')
  }

  /** For what nobody waits for: its failure stays unknown too. */
  private tell(command: (page: ProtocolSession) => Promise<unknown>): void {
    this.mustLive()
    this.ready.then(command).catch(() => {})
  }

  /** Input of any kind, in the order of the calls. */
  private enter(command: (page: ProtocolSession) => Promise<unknown>): Promise<unknown> {
    this.mustLive()
    const before = this.entered
    const reaction = this.ready.then(async (page) => {
      await before
      await this.awaitReaction(command(page))
    })
    this.entered = reaction.catch(() => {}) // the page has gone
    return reaction
  }

  /** Where the page has its focus, which may be inside of a frame. */
  private edit(command: 'selectAll' | 'delete'): void {
    const expression = `{
      let target = document
      while (target.activeElement?.contentDocument) target = target.activeElement.contentDocument
      target.execCommand('${command}')
    }`
    void this.enter((page) => page.send('Runtime.evaluate', { expression, userGesture: true }))
  }

  private move(command: (page: ProtocolSession) => Promise<unknown>): void {
    this.mustLive()
    this.navigation.move(async () => command(await this.ready))
  }

  private async loadedPage(): Promise<ProtocolSession> {
    this.mustLive()
    if (!this.navigation.url || this.navigation.isLoadingMainFrame) {
      await once(this, 'did-stop-loading')
    }
    return this.ready
  }

  private async awaitReaction(reaction: Promise<unknown>): Promise<void> {
    const timer = setTimeout(() => {
      if (this.hung || this.destroyed) return
      this.hung = true
      this.emit('unresponsive', createEvent())
    }, REACTION_LIMIT_MS)
    try {
      await reaction
    } finally {
      clearTimeout(timer)
      if (this.hung && !this.destroyed) {
        this.hung = false
        this.emit('responsive', createEvent())
      }
    }
  }

  private async prepare(target: PageTarget): Promise<ProtocolSession> {
    const { session: page } = target
    const { openedAt } = this.parts
    this.frames.open(target.id)
    if (openedAt) this.navigation.expect(target.id, toPage(openedAt))
    listenToTarget(target, {
      popupOpened: (popup) => this.popupOpened(popup),
      crashed: (reason, exitCode) => this.processGone(reason, exitCode),
      closed: () => this.end(),
    })
    page.on('Inspector.targetReloadedAfterCrash', () => {
      this.crashed = false
    })
    await this.follow(target, page, [
      // Windows that nobody sees would otherwise sleep.
      page.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
      followTitle(page, (title) => this.titleChanged(title)),
      attachIpc(page, this, this.parts.preload),
    ])
    this.page = page
    return page
  }

  /** Listens to one process of the page: the page itself, a cross-site frame or a worker. */
  private async follow(
    target: PageTarget,
    page: ProtocolSession,
    more: Promise<unknown>[] = [],
  ): Promise<void> {
    this.frames.follow(page)
    this.navigation.follow(page)
    followConsole(page, (line) =>
      this.emit('console-message', createEvent({ ...line, frame: this.mainFrame })),
    )
    page.on('Page.windowOpen', (event) => {
      const opener = { url: this.navigation.url, session: this.session as never }
      this.wantedPopup = askForWindow(this.windowOpenHandler, event, opener)
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => this.answerDialog(page, type))
    page.on('Target.attachedToTarget', ({ sessionId }) => {
      void this.follow(target, target.browser.session(sessionId))
    })
    const prepared = Promise.allSettled([
      ...more,
      page.send('Page.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      page.send('Runtime.enable'),
      page.send('Log.enable'),
      page.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }, { type: 'worker' }],
      }),
      this.session.preparePage(page),
    ])
    // Some pages answer nothing before they run, so everything must only have been said by then.
    await setImmediate()
    page.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    await prepared
  }

  private popupOpened(target: PageTarget): void {
    const popup = this.wantedPopup
    this.wantedPopup = undefined
    if (popup && !this.destroyed) this.parts.openPopup(popup, target)
    else void refuseTarget(target)
  }

  private answerDialog(page: ProtocolSession, type: Protocol.Page.DialogType): void {
    const event = createEvent()
    if (type === 'beforeunload') this.emit('will-prevent-unload', event)
    else if (settings.headed) return // somebody reads it
    const accept = event.defaultPrevented || type === 'alert'
    page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
  }

  private titleChanged(title: string): void {
    // The address stands in for a missing title, without being announced.
    this.title = title || this.navigation.url.replace(/^\w+:\/\//u, '')
    if (title) this.emit('page-title-updated', createEvent(), title, true)
  }

  private processGone(reason: string, exitCode: number): void {
    this.crashed = true
    this.emit('render-process-gone', createEvent(), { reason, exitCode })
    this.navigation.interrupt()
  }
}

/** The host's way to the pages of all windows. */
export const webContents = {
  fromId: (id: number) => contentsInUse.get(id),
  getAllWebContents: () => [...contentsInUse.values()],
}

type WebContentsInterface = Pick<
  Electron.WebContents,
  | 'backgroundThrottling'
  | 'capturePage'
  | 'close'
  | 'delete'
  | 'executeJavaScript'
  | 'executeJavaScriptInIsolatedWorld'
  | 'focus'
  | 'forcefullyCrashRenderer'
  | 'getTitle'
  | 'getURL'
  | 'getUserAgent'
  | 'getZoomFactor'
  | 'insertText'
  | 'inspectElement'
  | 'isCrashed'
  | 'isDestroyed'
  | 'isDevToolsOpened'
  | 'isFocused'
  | 'isLoading'
  | 'isLoadingMainFrame'
  | 'loadURL'
  | 'mainFrame'
  | 'openDevTools'
  | 'reload'
  | 'reloadIgnoringCache'
  | 'selectAll'
  | 'send'
  | 'sendInputEvent'
  | 'setBackgroundThrottling'
  | 'setUserAgent'
  | 'setWindowOpenHandler'
  | 'setZoomFactor'
  | 'stop'
>
