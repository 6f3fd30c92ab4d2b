import { poll, sleep } from '../../../core/timers.ts'
import type { PublishingWindow } from '../../../publishing/window/window-contract.ts'
import { insertText, pressKey, typeEnter } from '../../../accounts/outside-windows/page-input.ts'
import type { DouyinCommands, TargetCommand } from '../douyin-commands.ts'

/** What the window's own operations work with. Their waits count plain time, and end with the signal. */
export class Hands {
  readonly browser: PublishingWindow<DouyinCommands>
  readonly signal: AbortSignal

  constructor(browser: PublishingWindow<DouyinCommands>, signal: AbortSignal) {
    this.browser = browser
    this.signal = signal
  }

  async click(target: TargetCommand): Promise<boolean> {
    return (await this.browser.clickCommand(target)).clicked
  }

  /** Tries once more when the assistance has closed something that lay in the way. */
  async clickPastOverlay(target: TargetCommand): Promise<boolean> {
    if (await this.click(target)) return true
    return (await this.browser.aiDismissModal()) && this.click(target)
  }

  /** As a last resort the assistance names the entry itself. */
  async clickUploadEntry(target: TargetCommand): Promise<boolean> {
    if (await this.clickPastOverlay(target)) return true
    return (await this.browser.aiClickUploadTrigger()).clicked
  }

  /** Into the field that was clicked last. */
  async type(text: string, thenMs: number): Promise<void> {
    await insertText(this.page, text, this.signal)
    await this.pause(thenMs)
  }

  async press(key: 'Enter' | 'Escape' | 'Tab', thenMs: number): Promise<void> {
    await (key === 'Enter' ? typeEnter(this.page) : pressKey(this.page, key))
    await this.pause(thenMs)
  }

  pause(durationMs: number): Promise<void> {
    return sleep(durationMs, this.signal)
  }

  private get page() {
    return this.browser.window.webContents
  }

  /** Asks until the test answers something; undefined when the time is up. */
  poll<T>(
    timing: { limitMs: number; everyMs: number },
    test: () => Promise<T | false | undefined>,
  ): Promise<T | undefined> {
    return poll({ ...timing, signal: this.signal }, test)
  }
}
