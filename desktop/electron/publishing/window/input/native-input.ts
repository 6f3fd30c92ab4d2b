import { emulateFocus, takesInput } from '../../../accounts/outside-windows/page-input.ts'
import { isTimeUp, within } from '../../../core/time-limit.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import { callScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import type { PublishingSessionGuard } from '../host/session-guard.ts'
import awaitFocus from '../page/await-focus.page.ts?page'
import { publishingClick, type ClickPoint } from './click-policy.ts'
import { contentArea } from './content-area.ts'

const READY_LIMIT_MS = 2000

export interface NativeInputOptions {
  controlled: ControlledWindow
  context: RuntimeContext | undefined
  sessionGuard: PublishingSessionGuard
}

/**
 * Gets a window ready for input that its page takes for a person's. The page believes that it is in
 * front; the window stays where it is, and the keyboard with the user.
 */
export class NativeInput {
  private readonly options: NativeInputOptions

  constructor(options: NativeInputOptions) {
    this.options = options
  }

  /** Takes the host's one input slot, and makes sure that the account is still the task's. */
  async admit(): Promise<void> {
    const { controlled, context, sessionGuard } = this.options
    await context?.beforeCommand?.({ isLook: false })
    await sessionGuard.assert()
    controlled.assertLive()
  }

  /** True when the page has been painted and takes input as the one in front. */
  async prepare(): Promise<boolean> {
    await this.admit()
    const { controlled } = this.options
    const ready = this.takeFocus()
    const isReady = await within(READY_LIMIT_MS, controlled.stopped, ready).catch(
      (error: unknown) => {
        controlled.assertLive()
        if (!isTimeUp(error)) throw error
      },
    )
    controlled.assertLive()
    return isReady === true && takesInput(controlled.page)
  }

  /** Where the answer of a command may be clicked in the window as it is now. */
  pointOf(command: string, answer: unknown): ClickPoint | undefined {
    const { controlled } = this.options
    controlled.assertLive()
    const { platformKey } = controlled.definition
    return publishingClick(command, answer, { platformKey, ...contentArea(controlled.window) })
  }

  private async takeFocus(): Promise<boolean> {
    const { controlled } = this.options
    // Minimised, it may paint nothing, and what is pressed in it is lost. On X11 this wakes only its page.
    if (controlled.window.isMinimized()) controlled.showBehind()
    // Sent anew each time: whoever else uses the page's protocol connection may have ended it.
    await emulateFocus(controlled.page)
    return (await controlled.evaluate(callScript(awaitFocus))) === true
  }
}
