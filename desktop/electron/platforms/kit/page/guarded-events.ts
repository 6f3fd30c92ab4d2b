/**
 * How every page guard hears of what may publish. Once its run has ended the window is a person's, and the
 * guard only sees that they know what they do.
 */
import {
  blockEvent,
  holdUntilRead,
  MAY_BE_SENT,
} from '../../../publishing/window/page/hold-click.ts'
import { hostMarks } from '../../../publishing/window/page/host-marks.ts'

export interface GuardedEvents {
  types: readonly string[]
  /** Blocks what may not pass, as long as the run lasts. */
  judge: (event: Event) => void
  /** Whether the event comes from a control that publishes. */
  publishes: (event: Event) => boolean
  /** Whether a click has passed that may have sent the post. The run may have ended before it heard. */
  hasPassed: () => boolean
  /** What else a person must have read before they publish in a window that is theirs. */
  warning?: () => string | undefined
}

/** Hears these events before the page's own handlers do. */
export function guardEvents(guard: GuardedEvents): void {
  const holdBack = holdUntilRead(() => {
    const mayBeSent = hostMarks().__vyrPublishingMayBeSent === true || guard.hasPassed()
    return [guard.warning?.(), mayBeSent ? MAY_BE_SENT : undefined]
  })
  const listener = (event: Event): void => {
    const { __vyrPublishingRetained: isTheirs, __vyrPublishingManualMode: standsAside } =
      hostMarks()
    // A form is only ever submitted by a click that has passed.
    if (isTheirs && event.type !== 'submit' && guard.publishes(event)) return holdBack(event)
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
