/** The page guard that lets each publish control pass once, while the editor holds the article. */
import { all, only } from '../../../page/elements.ts'
import type { PageClickTarget } from '../../../publishing/window/command-contract.ts'
import type { GuardFlags, GuardInput, Intent, Refusal } from '../common-commands.ts'
import { clickTarget, controlLabel, controlOf, findControls, guardedLabel } from './controls.ts'
import { DIALOGS, PlatformQuestion } from './platform-question.ts'
import {
  noticeAfterReload,
  PASSED_NOTICE,
  removeReviewNotice,
  showReviewNotice,
} from '../../../publishing/window/page/review-notice.ts'
import { blockEvent } from '../../../publishing/window/page/hold-click.ts'
import { stepName } from './guarded-events.ts'
import { beginReview, findReview, UNGUARDED, type ReviewState } from './review-state.ts'
import { blockSecondAttempt } from './second-attempt.ts'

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
  /** The controls that a click has passed, each with its step. */
  clicked: Map<Element, string>
  question: PlatformQuestion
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
  if (!input.awaitsEditor && !guard.isEditorReady()) return { installed: false }
  if (review) {
    review.expected = input
  } else {
    const state: ControlReview<Spec> = {
      expected: input,
      submitted: null,
      clicked: new Map(),
      question: new PlatformQuestion(guard.global, guard.labels),
      formSubmitButton: null,
    }
    beginReview(guard.global, state, {
      judge: (event) => judgeEvent(guard, state, event),
      stepOf(event) {
        const control = controlOf(event, guard.otherControls)
        if (!isGuarded(guard, control)) return undefined
        return stepName(control.closest(DIALOGS), guardedLabel(control, guard.labels))
      },
    })
  }
  if (input.allowConfirm) removeReviewNotice()
  return { installed: true }
}

/** The `intent` command. */
export function readClickIntent({ global }: { global: string }): Intent | null {
  const review = findReview(global) as ControlReview<unknown> | undefined
  if (!review) return UNGUARDED
  forgetLeftClick(review)
  return review.submitted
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
  // A control that the assistance has clicked has had its turn, under another name.
  if (!control || control.closest('[data-vyr-ai-submit-clicked="1"]')) return { ready: false }
  const review = findReview(global) as ControlReview<unknown> | undefined
  if (review && hasPassed(review, control)) return { ready: false }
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
  const dialogs = all(document, DIALOGS).filter((dialog) => visible(dialog))
  if (dialogs.length > 1) return { ready: false }
  const [dialog] = dialogs
  return offerSubmitTarget(global, controlsIn(dialog ?? document), placeOf, expectedStep)
}

function judgeEvent<Spec, Verdict extends { holds: boolean }>(
  guard: ControlGuard<Spec, Verdict>,
  review: ControlReview<Spec>,
  event: Event,
): void {
  forgetLeftClick(review)
  const control = controlOf(event, guard.otherControls)
  if (!isGuarded(guard, control)) {
    if (review.submitted?.nonce && blockSecondAttempt(event)) return
    if (event.isTrusted) review.question.hearPress(control)
    return
  }
  const { expected, clicked } = review
  if (expected.awaitsEditor && !guard.isEditorReady()) return
  const verdict = guard.judge(expected, control)
  const isClick = event.type === 'click'
  const isRepeated = isClick && hasPassed(review, control)
  const permitted = isClick
    ? expected.allowConfirm && !isRepeated
    : expected.allowConfirm || review.formSubmitButton === control
  if (!permitted || !verdict.holds) {
    blockEvent(event)
    const isMended = () => permitted && guard.judge(review.expected, control).holds
    const reason = isRepeated ? PASSED_NOTICE : guard.notice(expected, verdict)
    showReviewNotice(noticeAfterReload(expected) ?? reason, isMended)
    return
  }
  removeReviewNotice()
  if (isClick && !expected.automatic) {
    review.question.followClick(control, { isFirst: clicked.size === 0 })
  }
  clicked.set(control, placeOf(control))
  review.submitted = { nonce: expected.nonce }
  if (!expected.automatic) return
  review.expected = { ...expected, allowConfirm: false }
  review.formSubmitButton = isClick ? control : null
  setTimeout(() => {
    if (review.formSubmitButton === control) review.formSubmitButton = null
  })
}

function isGuarded(
  { labels, covers }: Pick<ControlGuard<never, never>, 'labels' | 'covers'>,
  control: Element | null,
): control is Element {
  return (
    control !== null &&
    labels.includes(guardedLabel(control, labels)) &&
    covers?.(control) !== false
  )
}

/** An editor may have its publish button twice, and a page may put a new one in an old one's stead. */
function hasPassed({ clicked }: ControlReview<unknown>, control: Element): boolean {
  return clicked.has(control) || [...clicked.values()].includes(placeOf(control))
}

function placeOf(control: Element): string {
  return stepName(control.closest(DIALOGS), controlLabel(control))
}

function forgetLeftClick(review: ControlReview<unknown>): void {
  if (!review.question.takeExit()) return
  review.clicked.clear()
  review.submitted = { nonce: '', withdrawn: review.expected.nonce }
}
