import { commandLine } from '../app/command-line.ts'

/** A window that the keyboard can belong to. */
export interface FocusableWindow {
  /** What tests know it by. */
  readonly address: string
  isVisible: () => boolean
  isMinimized: () => boolean
  /** Tells it that it has got or lost the focus. */
  focusChanged: () => void
  /** A person presses this key in it. */
  press: (key: string) => void
}

/** Where a person's keys have gone. */
export interface TypedKeys {
  otherPrograms: number
  /** The client's windows that had the focus meanwhile, with what each has got. */
  client: Record<string, number>
}

const USUAL_KEYS = ['a', 's', 'd', 'f', 'j', 'k', 'l', 'Enter']
const KEY_EVERY_MS = 20

/**
 * The desktop's one keyboard focus. It belongs to a window of the client or to another program, and
 * the desktop decides whether a window that asks for it gets it. Tests say what the desktop is like.
 */
class DesktopFocus {
  private holder: FocusableWindow | undefined
  private otherProgramInFront = false
  private delayMs: number | undefined
  private readonly asking = new Map<FocusableWindow, NodeJS.Timeout>()
  private typing: { keys: TypedKeys; timer: NodeJS.Timeout } | undefined

  // For the client's windows

  belongsTo(window: FocusableWindow): boolean {
    return this.holder === window
  }

  /** The client wants the focus for a window. It isn't told when the desktop refuses. */
  ask(window: FocusableWindow): void {
    if (this.holder === window || this.asking.has(window)) return
    if (this.delayMs !== undefined) {
      this.asking.set(
        window,
        setTimeout(() => this.give(window), this.delayMs),
      )
    } else if (!this.otherProgramInFront) this.give(window)
  }

  /** A window has come onto the screen. Wayland gives the focus to it, whether it wants that or not. */
  appeared(window: FocusableWindow): void {
    if (commandLine.getSwitchValue('ozone-platform') === 'wayland') this.give(window)
  }

  /** It gives the keyboard up, and many a Linux desktop then turns to the newest window that is open. */
  release(window: FocusableWindow, open: Iterable<FocusableWindow>): void {
    this.forget(window)
    if (this.holder !== window) return
    this.moveTo([...open].findLast((other) => other !== window && other.isVisible()))
  }

  // For tests

  /** A person turns to this window, as one does by clicking into it. Nobody refuses that. */
  turnTo(window: FocusableWindow): void {
    if (!window.isVisible() || window.isMinimized()) {
      throw new Error(`Nobody sees the window at ${window.address}`)
    }
    this.give(window)
  }

  /**
   * Somebody works elsewhere. As on Windows and Wayland, the client's windows then ask in vain until
   * a person turns to one of them; at most their buttons in the taskbar would flash.
   */
  bringOtherProgramToFront(): void {
    for (const window of this.asking.keys()) this.forget(window)
    this.otherProgramInFront = true
    this.moveTo(undefined)
  }

  /** As on X11 and macOS, a window that asks gets the focus after a while, whatever is in front. */
  grantFocusAfter(delayMs: number): void {
    this.delayMs = delayMs
  }

  /** Presses one key after the other, each in whichever window has the focus at that moment. */
  typeAllTheTime(keys: readonly string[] = USUAL_KEYS): void {
    this.stopTyping()
    let pressed = 0
    const press = (): void => {
      const key = keys[pressed++ % keys.length]!
      if (!this.holder) record.otherPrograms++
      else {
        record.client[this.holder.address] = (record.client[this.holder.address] ?? 0) + 1
        this.holder.press(key)
      }
    }
    const record: TypedKeys = { otherPrograms: 0, client: {} }
    this.typing = { keys: record, timer: setInterval(press, KEY_EVERY_MS) }
  }

  stopTyping(): TypedKeys {
    clearInterval(this.typing?.timer)
    const keys = this.typing?.keys ?? { otherPrograms: 0, client: {} }
    this.typing = undefined
    return keys
  }

  private give(window: FocusableWindow): void {
    this.forget(window)
    this.otherProgramInFront = false
    this.moveTo(window)
  }

  private moveTo(window: FocusableWindow | undefined): void {
    const last = this.holder
    if (last === window) return
    this.holder = window
    last?.focusChanged()
    if (window && this.typing) this.typing.keys.client[window.address] ??= 0
    window?.focusChanged()
  }

  private forget(window: FocusableWindow): void {
    clearTimeout(this.asking.get(window))
    this.asking.delete(window)
  }
}

export const desktop = new DesktopFocus()
