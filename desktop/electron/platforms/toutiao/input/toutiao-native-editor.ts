import type { InputEvent, WebContents } from 'electron'
import { sleep } from '../../../core/timers.ts'
import { sendClick } from '../../../publishing/window/input/native-input.ts'
import type { PublishingWindow } from '../../../publishing/window/window-contract.ts'
import { centreInWindow, pressKey } from '../../kit/native-keys.ts'
import type { Layout, ToutiaoCommands } from '../toutiao-commands.ts'

/** The editor answers native input a moment later, in a transaction of its own. */
const READ_BACK_MS = 80

export type EditorBrowser = Pick<
  PublishingWindow<ToutiaoCommands>,
  'window' | 'command' | 'prepareNativeInput'
>

interface Point {
  x: number
  y: number
}

/** The mouse and keys of one window. Callers send nothing unless `hasFocus` has just held. */
export class NativeEditor {
  readonly command: EditorBrowser['command']

  private readonly browser: EditorBrowser
  private readonly signal: AbortSignal

  constructor(browser: EditorBrowser, signal: AbortSignal) {
    this.browser = browser
    this.signal = signal
    this.command = (name, ...input) => browser.command(name, ...input)
  }

  /** Fails once the execution has stopped, so that no input follows that either. */
  hasFocus(): boolean {
    this.signal.throwIfAborted()
    return this.exists && this.browser.window.isFocused() && this.page.isFocused()
  }

  async takeFocus(): Promise<boolean> {
    this.signal.throwIfAborted()
    return (await this.browser.prepareNativeInput()) && this.hasFocus()
  }

  pause(durationMs = READ_BACK_MS): Promise<void> {
    return sleep(durationMs, this.signal)
  }

  /** Whether `test` holds `times` in a row within `reads` reads, each after a pause. */
  async holds(
    { times, reads }: { times: number; reads: number },
    test: () => Promise<boolean>,
  ): Promise<boolean> {
    let inARow = 0
    for (let read = 0; read < reads && inARow < times; read++) {
      await this.pause()
      inARow = (await test()) ? inARow + 1 : 0
    }
    return inARow === times
  }

  layout(): Layout {
    const [width = 0, height = 0] = this.browser.window.getContentSize()
    const zoom = this.page.getZoomFactor()
    return { zoom, viewport: { width: width / zoom, height: height / zoom } }
  }

  hasLayout({ zoom, viewport }: Layout): boolean {
    const now = this.layout()
    const { width, height } = now.viewport
    return now.zoom === zoom && width === viewport.width && height === viewport.height
  }

  pointOf(target: unknown): Point | undefined {
    return centreInWindow(this.browser, target)
  }

  click(point: Point): void {
    sendClick(this.page, point)
  }

  /** Lets the editor move its selection before the button comes up. */
  async clickSlowly(point: Point): Promise<void> {
    const button = { ...point, button: 'left', clickCount: 1 } as const
    this.page.sendInputEvent({ type: 'mouseMove', ...point })
    this.page.sendInputEvent({ type: 'mouseDown', ...button })
    try {
      await this.pause()
    } finally {
      // The window may go to a person, who must not find its button held.
      if (this.exists) this.page.sendInputEvent({ type: 'mouseUp', ...button })
    }
  }

  press(keyCode: string, modifiers?: InputEvent['modifiers']): void {
    pressKey(this.browser, keyCode, modifiers)
  }

  edit(command: 'selectAll' | 'delete'): void {
    this.page[command]()
  }

  private get page(): WebContents {
    return this.browser.window.webContents
  }

  private get exists(): boolean {
    return !this.browser.window.isDestroyed() && !this.page.isDestroyed()
  }
}
