import { ARRIVAL_ENDS, ARRIVAL_IS_THEIRS } from './arrival-end.ts'

/**
 * The document's guard has come, or a person has the window. From now on the document holds no click back by
 * itself, or only until the person knows that the platform may have the draft.
 */
export default function endArrival(mayBeSent = false): void {
  document.dispatchEvent(new Event(mayBeSent ? ARRIVAL_IS_THEIRS : ARRIVAL_ENDS))
}
