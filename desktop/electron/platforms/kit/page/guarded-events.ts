/**
 * How every page guard hears of what may publish. Once its run has ended the window is a person's, and the
 * guard only sees that they know what they do.
 */
import {
  blockEvent,
  holdUntilRead,
  isDoubled,
  MAY_BE_SENT,
  timeOf,
  type Warning,
} from '../../../publishing/window/page/hold-click.ts'
import { hostMarks } from '../../../publishing/window/page/host-marks.ts'
import { isSecondAttempt } from './second-attempt.ts'

export interface GuardedEvents {
  types: readonly string[]
  /** Blocks what may not pass, as long as the run lasts. */
  judge: (event: Event) => void
  /**
   * Names the step that the event takes to the post, by `stepName`: undefined if it comes from no control
   * that publishes, and empty if that only opens the platform's dialog.
   */
  stepOf: (event: Event) => string | undefined
  /** Whether a click has passed that may have sent the post. The run may have ended before it heard. */
  hasPassed: () => boolean
  /** What else a person must have read before they publish in a window that is theirs. */
  warning?: () => string | undefined
}

/** By place and label: two steps may have the same label, and a page may replace a control. */
export function stepName(dialog: Element | null | undefined, label: string): string {
  return `${dialog ? 'dialog' : 'editor'}:${label}`
}

/** Hears these events before the page's own handlers do. */
export function guardEvents(guard: GuardedEvents): void {
  const holdRepeat = holdRepeats(guard)
  const listener = (event: Event): void => {
    const { __vyrPublishingRetained: isTheirs, __vyrPublishingManualMode: standsAside } =
      hostMarks()
    // A form is only ever submitted by a click that has passed.
    if (isTheirs && event.type !== 'submit') return holdRepeat(event)
    if (isTheirs || standsAside) return
    try {
      guard.judge(event)
    } catch {
      // A page that can't be judged must not publish.
      blockEvent(event)
    }
  }
  for (const type of guard.types) document.addEventListener(type, listener, true)
}

/** What a platform's second attempt takes once more, if no step was seen to pass in this window. */
const UNKNOWN_STEP = 'unknown'

/**
 * In a window that is a person's each step to the post passes at once. Before it passes again they must
 * have had the time to read what that may do, which is told once for all steps that have passed by then.
 */
function holdRepeats({ stepOf, hasPassed, warning }: GuardedEvents): (event: Event) => void {
  const hold = holdUntilRead()
  const passedAt = new Map<string, number>()
  let lastStep = UNKNOWN_STEP
  return (event) => {
    const step = stepOf(event) ?? (isSecondAttempt(event) ? lastStep : undefined)
    if (step === undefined) return
    if (isDoubled(event, passedAt.get(step))) return blockEvent(event)
    const mayBeSent = hostMarks().__vyrPublishingMayBeSent === true || hasPassed()
    const lastAt = passedAt.get(step) ?? passedAt.get(UNKNOWN_STEP)
    const since = lastAt ?? (mayBeSent ? -Infinity : undefined)
    const warnings = (): Warning[] => {
      const text = warning?.()
      const isRepeat = step !== '' && since !== undefined
      return [...(text ? [{ text }] : []), ...(isRepeat ? [{ text: MAY_BE_SENT, since }] : [])]
    }
    // A press hasn't passed yet. Its click has.
    if (hold(event, warnings) || step === '' || event.type === 'mousedown') return
    passedAt.set(step, timeOf(event))
    lastStep = step
  }
}
