/** The page guard that lets one click pass for each permission, whichever publish control it is. */
import type { GuardInput } from '../common-commands.ts'
import { controlLabel, controlOf } from './controls.ts'
import { removeReviewNotice, showReviewNotice } from './review-notice.ts'
import { beginReview, blockEvent, findReview, type ReviewState } from './review-state.ts'

/** Without `singleUse` a permission stays until it is withdrawn. */
export type SingleUseInput<Spec> = GuardInput<Spec> & {
  singleUse?: boolean
  /** Lets openers pass while publish controls are still blocked. */
  allowPreview?: boolean
}

export interface SingleUseGuard<Spec, Verdict extends { holds: boolean }> {
  /** The name under which its state is kept. */
  global: string
  labels: readonly string[]
  /** A selector for what else than a button may carry one of the labels. */
  otherControls?: string
  labelOf?: (control: Element) => string
  /** A control that only leads on to a publish control. Its click proves nothing and uses nothing up. */
  isOpener?: (control: Element) => boolean
  /** Whether a form that is submitted without any control could publish. */
  coversForm: (form: Element) => boolean
  /** Looks at the editor anew, at the moment of the click, and changes nothing. */
  judge: (expected: SingleUseInput<Spec>) => Verdict
  notice: (expected: SingleUseInput<Spec>, verdict: Verdict & { consumed: boolean }) => string
}

export interface SingleUseReview<Spec> extends ReviewState<SingleUseInput<Spec>> {
  consumed: boolean
  /** The submission that may still follow the permitted click, within the same task. */
  formPermit: { form: Element | null; button: Element } | null
}

/** The `guard` command. One document serves one run, and every call is a fresh permission or none. */
export function installSingleUseGuard<Spec, Verdict extends { holds: boolean }>(
  guard: SingleUseGuard<Spec, Verdict>,
  input: SingleUseInput<Spec>,
): { installed: boolean } {
  const review = findReview(guard.global) as SingleUseReview<Spec> | undefined
  if (!input.nonce || (review && review.expected.nonce !== input.nonce)) return { installed: false }
  // It spoke of the state before.
  removeReviewNotice()
  const permission = { expected: input, consumed: false, formPermit: null }
  if (review) {
    Object.assign(review, permission)
  } else {
    const state: SingleUseReview<Spec> = { ...permission, submitted: null }
    beginReview(guard.global, state, (event) => judgeEvent(guard, state, event))
  }
  return { installed: true }
}

function judgeEvent<Spec, Verdict extends { holds: boolean }>(
  guard: SingleUseGuard<Spec, Verdict>,
  review: SingleUseReview<Spec>,
  event: Event,
): void {
  const { expected, consumed, formPermit } = review
  const isClick = event.type === 'click'
  const { labels, labelOf = controlLabel, otherControls } = guard
  const control = controlOf(event, otherControls) ?? (isClick ? undefined : formPermit?.button)
  const isOpener = control !== undefined && guard.isOpener?.(control) === true
  const mayPublish = isClick
    ? isOpener || (control && labels.includes(labelOf(control)))
    : control || guard.coversForm(event.target as Element)
  if (!mayPublish) return

  const verdict = guard.judge(expected)
  const isUnused = isClick
    ? !consumed
    : formPermit?.form === event.target && formPermit.button === control
  const isPermitted = isOpener
    ? isClick && (expected.allowPreview || expected.allowConfirm)
    : expected.allowConfirm && (!expected.singleUse || isUnused)
  if (!isPermitted || !verdict.holds) {
    review.submitted = null
    blockEvent(event)
    showReviewNotice(guard.notice(expected, { ...verdict, consumed }))
    return
  }
  if (isOpener) return
  review.submitted = { nonce: expected.nonce }
  if (!expected.singleUse) return
  review.formPermit = null
  if (isClick && control) spendPermission(review, control)
}

function spendPermission<Spec>(review: SingleUseReview<Spec>, button: Element): void {
  const permit = { form: (button as HTMLButtonElement).form ?? button.closest('form'), button }
  review.consumed = true
  review.formPermit = permit
  setTimeout(() => {
    if (review.formPermit === permit) review.formPermit = null
  })
}
