import type { InputEvent } from 'electron'
import { within } from '../../../core/time-limit.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'

const RESTS = /^(?:mouse(?:Move|Enter|Leave|Wheel)|gesture(?:Scroll|Fling|Pinch)\w+)$/u
const PRESSING_KEYS: readonly unknown[] = ['Enter', ' ', undefined]

/** What the host hears of a person in a window. What came of it, only the page knows. */
export class PersonWatch {
  /** When they last pressed something, by the host's clock. */
  pressedAt = -Infinity

  private readonly controlled: ControlledWindow
  private hasStirred = false
  private wake = (): void => {}

  constructor(controlled: ControlledWindow) {
    this.controlled = controlled
    controlled.page.on('input-event', (_event, input) => {
      if (!isPress(input)) return
      this.pressedAt = Date.now()
      this.stir()
    })
    controlled.page.on('did-navigate', () => this.stir())
  }

  /**
   * Leaves a page alone in which a person works. Ends after this time, or as soon as they have pressed
   * something or another page has come.
   */
  async awaitStir(limitMs: number): Promise<void> {
    const { controlled } = this
    const stirred = new Promise<void>((resolve) => (this.wake = resolve))
    if (!this.hasStirred && !controlled.isLoading) {
      await within(limitMs, controlled.stopped, stirred).catch(() => controlled.assertLive())
    }
    this.hasStirred = false
  }

  private stir(): void {
    this.hasStirred = true
    this.wake()
  }
}

/** Whatever may have used a button: of the keys, only two do. */
function isPress({ type, key }: InputEvent & { key?: string }): boolean {
  return /key|char/iu.test(type) ? PRESSING_KEYS.includes(key) : !RESTS.test(type)
}
