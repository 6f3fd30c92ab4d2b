/** The page guard that lets each publish control pass once, while the editor holds the article. */
import { all, only } from '../../../page/elements.ts'
import type { PageClickTarget } from '../../../publishing/window/command-contract.ts'
import type { GuardFlags, GuardInput, Refusal } from '../common-commands.ts'
import { clickTarget, controlLabel, controlOf, findControls } from './controls.ts'
import { removeReviewNotice, showReviewNotice } from './review-notice.ts'
import { beginReview, blockEvent, findReview, type ReviewState } from './review-state.ts'

export interface ControlGuard<Spec, Verdict extends { holds: boolean }> {
  /** The name under which its state is kept. */
  global: string
  labels: readonly string[]
  /** Selects what the platform uses as buttons besides real ones. */
  otherControls?: string
  /** Narrows the guarded controls further. */
  covers?: (control: Element) => boolean
  isEditorReady: () => boolean
  /** Looks at the editor anew, at the moment of the click, and changes nothing. */
  judge: (expected: GuardInput<Spec>, control: Element) => Verdict
  notice: (expected: GuardInput<Spec>, verdict: Verdict) => string
}

interface ControlReview<Spec> extends ReviewState<GuardInput<Spec>> {
  clicked: WeakSet<Element>
  /** The control whose form may still follow its click with a submission, within the same task. */
  formSubmitButton: Element | null
}

/** The `guard` command. One document serves one run. */
export function installGuard<Spec, Verdict extends { holds: boolean }>(
  guard: ControlGuard<Spec, Verdict>,
  input: GuardInput<Spec>,
): { installed: boolean } {
  const review = findReview(guard.global) as ControlReview<Spec> | undefined
  if (review && review.expected.nonce !== input.nonce) return { installed: false }
  // A permission can be withdrawn even when the editor is gone.
  if (review && !input.allowConfirm) {
    review.expected = input
    review.formSubmitButton = null
    return { installed: true }
  }
  if (!guard.isEditorReady()) return { installed: false }
  if (review) {
    review.expected = input
  } else {
    const state = {
      expected: input,
      submitted: null,
      clicked: new WeakSet(),
      formSubmitButton: null,
    }
    beginReview(guard.global, state, (event) => judgeEvent(guard, state, event))
  }
  if (input.allowConfirm) removeReviewNotice()
  return { installed: true }
}

/** The notice of platforms that ask for nothing but the article and its declaration. */
export function plainNotice(
  { allowConfirm }: GuardFlags,
  { declared }: { declared: boolean },
): string {
  if (!allowConfirm) return '正在准备或核对最终发布授权，请等待完成。'
  return declared
    ? '正文或配图与任务快照不一致，或已经提交，请核对发布结果。'
    : '此任务要求 AI 创作声明，请先选择声明，再确认发布。'
}

/** Offers the one candidate for a native click, unless it has passed the guard before. */
export function offerSubmitTarget(
  global: string,
  candidates: readonly Element[],
  stepOf: (control: Element) => string,
  expectedStep: string | undefined,
): PageClickTarget | Refusal {
  const control = only(candidates)
  // One that the assistance has clicked has had its turn, under another name.
  if (!control || control.closest('[data-vyr-ai-submit-clicked="1"]')) return { ready: false }
  const review = findReview(global) as ControlReview<unknown> | undefined
  if (review?.clicked.has(control)) return { ready: false }
  const step = stepOf(control)
  if (expectedStep && expectedStep !== step) return { ready: false }
  return clickTarget(control, 'submit', step) ?? { ready: false }
}

/** The publish control of the one open dialog, or of the page when none is open. */
export function findSubmitTarget(
  { global, labels }: { global: string; labels: readonly string[] },
  visible: (element: Element) => boolean,
  expectedStep: string | undefined,
  controlsIn = (scope: ParentNode): Element[] => findControls(scope, labels, visible),
): PageClickTarget | Refusal {
  const dialogs = all(document, '[role=dialog],.Modal,.modal').filter((dialog) => visible(dialog))
  if (dialogs.length > 1) return { ready: false }
  const [dialog] = dialogs
  const stepOf = (control: Element) => `${dialog ? 'dialog' : 'editor'}:${controlLabel(control)}`
  return offerSubmitTarget(global, controlsIn(dialog ?? document), stepOf, expectedStep)
}

function judgeEvent<Spec, Verdict extends { holds: boolean }>(
  guard: ControlGuard<Spec, Verdict>,
  review: ControlReview<Spec>,
  event: Event,
): void {
  const control = controlOf(event, guard.otherControls)
  if (
    !control ||
    !guard.labels.includes(controlLabel(control)) ||
    guard.covers?.(control) === false
  )
    return
  const { expected } = review
  const verdict = guard.judge(expected, control)
  const isClick = event.type === 'click'
  const permitted = isClick
    ? expected.allowConfirm && !review.clicked.has(control)
    : expected.allowConfirm || review.formSubmitButton === control
  if (!permitted || !verdict.holds) {
    blockEvent(event)
    showReviewNotice(guard.notice(expected, verdict))
    return
  }
  review.clicked.add(control)
  review.submitted = { nonce: expected.nonce }
  if (!expected.automatic) return
  review.expected = { ...expected, allowConfirm: false }
  review.formSubmitButton = isClick ? control : null
  setTimeout(() => {
    if (review.formSubmitButton === control) review.formSubmitButton = null
  })
}
