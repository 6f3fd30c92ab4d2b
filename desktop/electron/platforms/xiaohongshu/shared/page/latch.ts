import { refusal } from '../../../kit/page/page-basics.ts'

export interface Refusal {
  ready: false
  reason: string
}

interface Latch {
  /** Empty until the first hard refusal. */
  readonly reason: string
  /** Answers the first reason that was ever given, whatever fails later. */
  fail(reason: string): Refusal
}

/** A binding that was broken once never recovers on this document. */
export function latch(): Latch {
  let first = ''
  return {
    get reason() {
      return first
    },
    fail: (reason) => refusal((first ||= reason)),
  }
}
