import type { DesktopLogCollection } from '#bridge/diagnostics-channel.ts'
import { isWhole } from '#bridge/shapes.ts'

const MAX_ENTRIES = 80
const MAX_MESSAGE = 1000

interface LogEntry {
  sequence: number
  time: string
  message: string
}

/**
 * The latest failures under each window's login, for an error log that its user may send. Lines are
 * made of fixed words and codes, so that nothing of the user's work gets in.
 */
export class FailureLog {
  private readonly entries = new Map<number, LogEntry[]>()
  /** Counts for all windows. */
  private sequence = 0

  add(windowId: number, message: string): void {
    const entry = {
      sequence: ++this.sequence,
      time: new Date().toISOString(),
      message: message.slice(0, MAX_MESSAGE),
    }
    this.entries.set(windowId, [...this.of(windowId), entry].slice(-MAX_ENTRIES))
  }

  /** Newest first. What was collected stays until it is acknowledged. */
  collect(windowId: number): Omit<DesktopLogCollection, 'clientInfo'> {
    const entries = this.of(windowId).toReversed()
    return {
      checkpoint: this.sequence,
      latestErrorSummary: entries[0]?.message ?? '',
      logContent: entries
        .map(({ time, message }) => `${time} [main] [ERROR] ${message}`)
        .join('\n'),
    }
  }

  /** Drops what a collection held; false when there never was one with this checkpoint. */
  acknowledge(windowId: number, checkpoint: unknown): boolean {
    if (!isWhole(checkpoint, 0, this.sequence)) return false
    const left = this.of(windowId).filter(({ sequence }) => sequence > checkpoint)
    this.entries.set(windowId, left)
    return true
  }

  clear(windowId: number): void {
    this.entries.delete(windowId)
  }

  private of(windowId: number): LogEntry[] {
    return this.entries.get(windowId) ?? []
  }
}
