import { BrowserWindow, type WebContents } from 'electron'
import { isTimeUp, within } from '../../../core/time-limit.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import { callScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { PublishingSessionGuard } from '../host/session-guard.ts'
import awaitFocus from '../page/await-focus.page.ts?page'
import { publishingClick, type ClickPoint } from './click-policy.ts'

const FOCUS_LIMIT_MS = 2000
const FOCUS_TRIES = 3

export interface NativeInputOptions {
  controlled: ControlledWindow
  context: RuntimeContext | undefined
  sessionGuard: PublishingSessionGuard
}

/** Gets a window ready for input that its page takes for a person's. */
export class NativeInput {
  private readonly options: NativeInputOptions

  constructor(options: NativeInputOptions) {
    this.options = options
  }

  /** Takes the host's one input slot, and makes sure that the account is still the task's. */
  async admit(): Promise<void> {
    const { controlled, context, sessionGuard } = this.options
    await context?.beforeCommand?.('native-input')
    await sessionGuard.assert('native-input')
    controlled.assertLive()
  }

  /** True when window and page have the focus; the browser promises input to no other. */
  async prepare(): Promise<boolean> {
    await this.admit()
    for (let tries = 1; ; tries++) {
      if (await this.takeFocus()) return true
      // An engine's window takes the focus when it opens and when it types, and knows no input slot.
      const holder = BrowserWindow.getFocusedWindow()
      if (!holder || holder === this.options.controlled.window || tries === FOCUS_TRIES)
        return false
    }
  }

  /** Where the answer of a command may be clicked in the window as it is now. */
  pointOf(command: string, answer: unknown): ClickPoint | undefined {
    const { controlled } = this.options
    controlled.assertLive()
    const { platformKey } = controlled.definition
    const [width = 0, height = 0] = controlled.window.getContentSize()
    const zoom = controlled.page.getZoomFactor()
    return publishingClick(command, answer, { platformKey, width, height, zoom })
  }

  private async takeFocus(): Promise<boolean> {
    const { controlled } = this.options
    const { window, page } = controlled
    controlled.bringToFront()
    page.focus()
    const painted = controlled.evaluate(callScript(awaitFocus))
    const focused = await within(FOCUS_LIMIT_MS, controlled.stopped, painted).catch(
      (error: unknown) => {
        controlled.assertLive()
        if (!isTimeUp(error)) throw error
      },
    )
    controlled.assertLive()
    return focused === true && window.isFocused() && page.isFocused()
  }
}

/** One trusted click of the left button, at a point of the window's content area. */
export function sendClick(
  page: Pick<WebContents, 'sendInputEvent'>,
  { x, y }: { x: number; y: number },
): void {
  page.sendInputEvent({ type: 'mouseMove', x, y })
  page.sendInputEvent({ type: 'mouseDown', x, y, button: 'left', clickCount: 1 })
  page.sendInputEvent({ type: 'mouseUp', x, y, button: 'left', clickCount: 1 })
}
