import { createHash } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'

const PUBLISHING_MS = [1200, 3000] as const
const LISTING_MS = [4000, 9000] as const

/**
 * Real platforms take seconds to publish, and list a post only a while later. The same seed gives the same
 * delays, as short as they may be: in them a client may take for an answer what stood there all along.
 */
export class SiteTempo {
  private readonly seed: string

  constructor(seed: string) {
    this.seed = seed
  }

  async whilePublishing(postId: string): Promise<void> {
    await sleep(this.delayOf(`publishing ${postId}`, PUBLISHING_MS), undefined, { ref: false })
  }

  /** From the publication of a post to its first place in a list. */
  listingMs(postId: string): number {
    return this.delayOf(`listing ${postId}`, LISTING_MS)
  }

  private delayOf(subject: string, [least, most]: readonly [number, number]): number {
    const drawn = createHash('sha256').update(`${this.seed} ${subject}`).digest().readUInt32BE()
    return Math.round(least + (drawn / 2 ** 32) * (most - least))
  }
}
