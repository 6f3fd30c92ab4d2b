import { ARRIVAL_ENDS } from './arrival-end.ts'

/** The document's guard has come, or a person has the window: it holds no click back by itself any more. */
export default function endArrival(): void {
  document.dispatchEvent(new Event(ARRIVAL_ENDS))
}
