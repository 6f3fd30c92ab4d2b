export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

type Follower = (byMs: number) => void | Promise<void>

/**
 * The time of one test, which its service, its sites and its clients' hosts share. It flows like
 * the computer's, and can be moved on. Pages and their cookies keep the computer's time.
 */
export class TestClock {
  private movedMs = 0
  private readonly followers: Follower[] = []

  /** Milliseconds since 1970. */
  readonly now = (): number => Date.now() + this.movedMs

  get aheadMs(): number {
    return this.movedMs
  }

  /**
   * In one leap, as if the computer had slept: every timer that has become due runs once. With
   * `stepMs` in many, so that what repeats, like the renewal of a lease, gets its turn in each.
   */
  async advance(byMs: number, { stepMs = byMs } = {}): Promise<void> {
    if (!(byMs > 0 && stepMs > 0)) throw new Error(`Time only moves on, not by ${byMs} ms`)
    for (let leftMs = byMs; leftMs > 0; leftMs -= stepMs) {
      const leapMs = Math.min(stepMs, leftMs)
      this.movedMs += leapMs
      for (const follow of this.followers) await follow(leapMs)
    }
  }

  advanceTo(instant: Date | string | number): Promise<void> {
    return this.advance(new Date(instant).getTime() - this.now())
  }

  onMove(follower: Follower): void {
    this.followers.push(follower)
  }
}
