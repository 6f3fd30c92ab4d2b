import type { Step } from '../../../session/session-scope.ts'

/**
 * Runs one write of the page at a time, reports how it ended and advances `tick` after a success.
 * It never fails: false means that the write failed, or that another one was running.
 */
export type SaveRunner = (write: (step: Step) => Promise<unknown>) => Promise<boolean>

export interface PanelProps {
  /** Grows whenever something of the website was written. */
  tick: number
  /** A write of the page is running, maybe that of a tab which was left: `onSaved` takes no other. */
  busy: boolean
  onSaved: SaveRunner
}
