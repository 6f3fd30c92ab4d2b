import type { Ground } from '../../tests/client/ground.ts'

/** Work that no strike must spoil. A new road is a file beside this one and a line in `roads.ts`. */
export interface Road {
  name: string
  /** What must never happen on it, as the totals name it. */
  faults: readonly string[]
  /**
   * Calls to the service that every journey makes, in their order. They cut it into legs, and each leg
   * gets as many strikes, however short it is. Nothing goes out before the second.
   */
  landmarks: readonly [claimed: RegExp, sending: RegExp, ended: RegExp]
  /** Signs in to what the road needs. Answers the function that begins one journey. */
  prepare: (ground: Ground) => Promise<() => Journey>
}

export interface Journey {
  /** Of a journey that is left alone. It may reject once it was struck. */
  arrived: Promise<unknown>
  /** After the strike: does what a user would, lets things settle, and judges by the sites. */
  settle: () => Promise<Verdict>
}

/** How far the client had come when it gave up: it had written nothing yet, or something. */
export type Stranding = 'early' | 'late'

export interface Verdict {
  /** How it has ended, in a few words. */
  end: string
  /** Those of the road's that have happened. */
  faults: string[]
  /** Nothing has gone out, and yet only a person can take it up again. */
  stranded?: Stranding
}
