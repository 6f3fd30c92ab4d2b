import { boxOf, isHitAtCentre } from '../../../../page/hit-test.ts'
import { FORM } from './form-parts.ts'
import { personsClick } from './persons-click.ts'

/** By then the page has mostly sent whatever it was going to. */
const UNANSWERED_MS = 30_000

/**
 * Answers whether the person's click has passed so long ago. Once the host knows whether the note was sent,
 * the next click passes, or doesn't.
 */
export default function reopenForPerson(isSent: boolean | null): boolean {
  const click = personsClick()
  if (click.passedAt !== undefined && isCovered()) click.passedAt = Date.now()
  const isOld = click.passedAt !== undefined && Date.now() - click.passedAt >= UNANSWERED_MS
  if (isOld && isSent === false) delete click.passedAt
  if (isSent) click.passedAt ??= Date.now()
  return isOld
}

/** A challenge lies over the button. Whoever passes it has the page send the note by itself, a moment later. */
function isCovered(): boolean {
  const button = document.querySelector(FORM.host)
  return button !== null && boxOf(button).width > 0 && !isHitAtCentre(button)
}
