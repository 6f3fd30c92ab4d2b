import type { Ground } from '../../tests/client/ground.ts'

/** Work that a crash must not spoil. A new road is a file beside this one and a line in `roads.ts`. */
export interface Road {
  name: string
  /** What must never happen on it, as the totals name it. */
  faults: readonly string[]
  /**
   * Calls to the service that every journey makes, in their order. They cut it into legs, and each leg
   * gets as many kills, however short it is.
   */
  landmarks: readonly RegExp[]
  /** Signs in to what the road needs. Answers the function that begins one journey. */
  prepare: (ground: Ground) => Promise<() => Journey>
}

export interface Journey {
  /** Of a journey that is left alone. It may reject once the host is killed. */
  arrived: Promise<unknown>
  /** With the next client: does what a user would, lets things settle, and judges by the sites. */
  settle: () => Promise<Verdict>
}

export interface Verdict {
  /** How it has ended, in a few words. */
  end: string
  /** Those of the road's that have happened. */
  faults: string[]
}
