import { isWhole } from '#bridge/shapes.ts'
import { every } from './timers.ts'

export interface ActivityWatchdogOptions {
  /** Called once for each standstill. Whatever becomes of the report, the work goes on. */
  report: (stall: Record<string, unknown>) => unknown
  /** What can be seen of the work at present. */
  collect?: () => Record<string, unknown> | undefined
  /** Throws once the work concerns nobody any more. */
  assertCurrent?: () => void
  clock?: () => number
  signal?: AbortSignal
  intervalMs?: number
  /** The longest standstill, for all stages or by stage; an infinite one never counts as a stall. */
  thresholdMs?: number | ((stage: string) => number)
}

/** What only ever grows while work moves on. */
const COUNTERS = ['imageCount', 'publicImageLoaded', 'completedDownloads']
const MAX_COUNT = 256

/** Tells when long work makes no progress. It never cancels, repeats or slows the work. */
export class ActivityWatchdog {
  private readonly options: ActivityWatchdogOptions
  private readonly clock: () => number
  private readonly startedAt: number
  private movedAt: number
  private stage = ''
  private progress = 0
  private readonly counts = new Map<string, number>()
  private reported = false
  private stopTimer: (() => void) | undefined

  constructor(options: ActivityWatchdogOptions) {
    const { signal, intervalMs = 5_000, clock = Date.now } = options
    this.options = options
    this.clock = clock
    this.startedAt = this.movedAt = clock()
    if (signal?.aborted) return
    signal?.addEventListener('abort', this.close)
    this.stopTimer = every(intervalMs, () => this.check())
  }

  /** The work has come to a stage, and to a share of the whole. */
  advance(stage: string, progress: number): void {
    const waited = !isFinite(this.thresholdMs())
    this.stage = stage
    // Whoever was waited for had all the time in the world; from now on it counts again.
    if (waited && isFinite(this.thresholdMs())) this.moved()
    if (!isFinite(progress) || progress <= this.progress) return
    this.progress = progress
    this.counts.clear()
    this.moved()
  }

  readonly close = (): void => {
    this.options.signal?.removeEventListener('abort', this.close)
    this.stopTimer?.()
    this.stopTimer = undefined
  }

  private check(): void {
    const { assertCurrent, report } = this.options
    try {
      assertCurrent?.()
    } catch {
      this.close()
      return
    }
    const seen = this.collect()
    for (const name of COUNTERS) {
      const count = seen[name]
      if (!isWhole(count, 0, MAX_COUNT) || count <= (this.counts.get(name) ?? 0)) continue
      this.counts.set(name, count)
      this.moved()
    }
    const thresholdMs = this.thresholdMs()
    const now = this.clock()
    const stalledMs = Math.max(now - this.movedAt, 0)
    if (this.reported || !(thresholdMs > 0) || stalledMs < thresholdMs) return
    this.reported = true
    const elapsedMs = Math.max(now - this.startedAt, 0)
    const stall = { ...seen, progress: this.progress, elapsedMs, stalledMs, thresholdMs }
    Promise.resolve(stall)
      .then(report)
      .catch(() => {})
  }

  private collect(): Record<string, unknown> {
    try {
      return this.options.collect?.() ?? {}
    } catch {
      return {}
    }
  }

  private thresholdMs(): number {
    const { thresholdMs = 30_000 } = this.options
    return typeof thresholdMs === 'number' ? thresholdMs : thresholdMs(this.stage)
  }

  private moved(): void {
    this.movedAt = this.clock()
    this.reported = false
  }
}
