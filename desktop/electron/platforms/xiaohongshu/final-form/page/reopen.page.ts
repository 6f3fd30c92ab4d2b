import { personsClick } from './persons-click.ts'

/** By then the page has long sent whatever it was going to. */
const UNANSWERED_MS = 30_000

/**
 * Answers whether the person's click has passed so long ago. If the host then knows that nothing was sent,
 * `isUnsent` lets them click again.
 */
export default function reopenForPerson(isUnsent: boolean): boolean {
  const click = personsClick()
  const isOld = click.passedAt !== undefined && Date.now() - click.passedAt >= UNANSWERED_MS
  if (isOld && isUnsent) delete click.passedAt
  return isOld
}
