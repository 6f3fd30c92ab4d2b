/** The events that end a document's own hold on publish clicks, in whichever of its worlds that stands. */
export const ARRIVAL_ENDS = 'vyr-arrival-ends'
/** The window is a person's now, and the platform may have the draft. */
export const ARRIVAL_IS_THEIRS = 'vyr-arrival-is-theirs'

/** What a new document is told of the draft that it may bring back. */
export interface Arrival {
  /** The page knows it by these texts. */
  draft: readonly string[]
  /** The window is a person's from the start, and the platform may have the draft. */
  isTheirs?: true
}
