/**
 * The page guard that lets a publication through step by step: first the editor's control, then that of
 * the platform's dialog, each once. The run needs a permission for each, a person one for all.
 */
import { boxOf, type Box } from '../../../../page/hit-test.ts'
import { forgetDialogExit, hasLeftDialog, watchDialogExit } from '../../page/dialog-exit.ts'
import { refusal, wordsOf } from '../../page/page-basics.ts'
import {
  noticeAfterReload,
  PASSED_NOTICE,
  removeReviewNotice,
  showReviewNotice,
} from '../../../../publishing/window/page/review-notice.ts'
import { blockEvent } from '../../../../publishing/window/page/hold-click.ts'
import { guardedLabel } from '../../page/controls.ts'
import { guardEvents, stepName } from '../../page/guarded-events.ts'
import { TELLS_OUTCOME } from '../../page/platform-question.ts'
import { blockSecondAttempt } from '../../page/second-attempt.ts'
import type {
  PlatformProblem,
  StagedGuardInput,
  StagedIntent,
  StagedSpec,
  SubmitRequest,
  SubmitTarget,
} from '../staged-commands.ts'
import {
  dialogOf,
  isDisabled,
  publishControlOf,
  publishLabel,
  publishStepOf,
  visiblePublishControls,
  wholeBox,
  type PublishControls,
} from './publish-controls.ts'

const LACKING_NOTICES = {
  content: '标题、正文或配图与任务快照不一致，请恢复原文后再点击发布。',
  cover: '请先设置封面，再点击发布。',
  ai: '此任务要求 AI 创作声明，请先选择声明，再点击发布。',
}
type Lacking = keyof typeof LACKING_NOTICES

const CONFIRMATION = 'confirmation'

const NO_INTENT: StagedIntent = { nonce: '', step: '', at: 0, steps: [] }

/** The host clicks at once after it has armed a control. */
export const ARMED_MS = 1500
/** Within this time a later event of the same gesture counts as part of the first. */
const GESTURE_MS = 1000
/** A platform may save the draft before it shows its dialog. */
const DIALOG_MS = 5000

export interface StagedGuard<Spec = StagedSpec> extends PublishControls {
  /** Names the guard's marks on the document, which the host's other scripts read too. */
  word: string
  /** Looks at the editor anew, at the moment of the click, and changes nothing. */
  judge: (expected: StagedGuardInput<Spec>) => Verdict
  /** The platform's button acts on the press, before any click. */
  watchesPress?: boolean
  /** Narrows the controls that are offered to the host. */
  offered?: (controls: HTMLElement[]) => HTMLElement[]
  boxOf?: (control: Element) => Box | undefined
  /** Which step may follow, where there are others than the primary one and its confirmation. */
  canAdvance?: (step: string, nonce: string) => boolean
  /** What else in the page forbids every step. */
  obstacle?: (expected: object) => SubmitTarget | undefined
  /** What the intent tells of a step besides its name. */
  intentDetails?: (step: string) => object
  /** Whether an event passes that comes from no publish control. Without this member all of them do. */
  letsOtherPass?: (event: Event) => boolean
  /** What a person's first click may lead to, and they may leave again. */
  leaving?: Partial<Leaving>
  /** Why a click that nothing else speaks against is blocked. */
  explain?: () => string | undefined
  /** What a person must have read before they publish in a window that is theirs. */
  warning?: () => string | undefined
}

export interface Leaving {
  /** Finds the open dialog. Without this member it is the one that holds the confirming control. */
  dialog: () => Element | undefined
  /** Labels in the dialog that only lead back to the editor, besides the usual ones. */
  waysBack: readonly string[]
  /** The step that sends the article. Whoever has taken it has left nothing. */
  lastStep: string
  /** The first step only opens a dialog, so a person may take it again where no dialog has come of it. */
  firstOnlyOpens: boolean
  forget: () => void
}

export interface Verdict {
  matches: boolean
  coverReady: boolean
  aiReady: boolean
  /** What forbids every click, whatever the draft is like. */
  error?: PlatformProblem
}

type Reading = Verdict & StagedGuardInput<object>

interface ArmedTarget {
  node: Element
  step: string
  nonce: string
  expiresAt: number
  consumed?: boolean
  /** The control's click was made after that time, and blocked. */
  missed?: boolean
}

interface Marks {
  Read: () => Reading
  Target: ArmedTarget
  Submitted: StagedIntent
  /** The nonce of the run whose first click led to a dialog that a person has left. */
  Withdrawn: string
  /** How late the page heard of the event that passed last. */
  LagMs: number
  GuardBound: true
  /** A person publishes. */
  ByHand: boolean
}

type Guard = Omit<StagedGuard, 'judge'>

/** The commands `guard`, `intent` and `submit-target`. */
export function stagedGuardCommands<Spec extends object>(guard: StagedGuard<Spec>) {
  return {
    guard: (input: StagedGuardInput<Spec>) => install(guard, input),
    intent() {
      forgetLeftSteps(guard)
      const withdrawn = readMark(guard, 'Withdrawn')
      return readStagedIntent(guard) ?? (withdrawn ? { ...NO_INTENT, withdrawn } : null)
    },
    'submit-target': (input: SubmitRequest) => offerStep(guard, input),
  }
}

export function readStagedIntent(guard: Pick<Guard, 'word'>): StagedIntent | null {
  return readMark(guard, 'Submitted') ?? null
}

function install<Spec extends object>(guard: StagedGuard<Spec>, input: StagedGuardInput<Spec>) {
  // The notice spoke of the state before.
  removeReviewNotice()
  writeMark(guard, 'ByHand', !input.automatic)
  if (!input.automatic) {
    const { dialog, waysBack } = leavingOf(guard)
    watchDialogExit(exitName(guard), dialog, waysBack)
  }
  if (!input.allowConfirm) writeMark(guard, 'Target', undefined)
  writeMark(guard, 'Read', () => ({ ...input, ...guard.judge(input) }))
  if (!readMark(guard, 'GuardBound')) {
    writeMark(guard, 'GuardBound', true)
    guardEvents({
      types: watchedEvents(guard),
      judge: (event) => judgeEvent(guard, event),
      stepOf: (event) => nameStep(guard, publishControlOf(guard, event)),
      hasPassed: () => mayHaveSent(guard),
      warning: guard.warning,
    })
  }
  return { installed: true }
}

/** A probe only names the next step. Otherwise its control is armed for the click that follows. */
function offerStep(guard: Guard, { nonce, probe, still }: SubmitRequest): SubmitTarget {
  forgetLeftSteps(guard)
  const reading = readMark(guard, 'Read')?.()
  if (!nonce || reading?.nonce !== nonce) return refusal('guard')
  if (reading.isSpent) return refusal('spent')
  if (reading.error) return { ...refusal('platform-error'), error: reading.error }
  const lacking = whatLacks(reading)
  if (lacking) return refusal(lacking)
  if (!probe && !reading.allowConfirm) return refusal('authorization')
  const obstacle = guard.obstacle?.(reading)
  if (obstacle) return obstacle

  const controls = visiblePublishControls(guard)
  const [next, another] = (guard.offered?.(controls) ?? controls)
    .map((node) => ({ node, step: publishStepOf(guard, node) }))
    .filter(({ step }) => isDue(guard, step, nonce))
  if (!next || another) return refusal(next ? 'ambiguous' : 'missing')
  const { node, step } = next
  if (!probe && !isAllowed(step, reading)) return refusal('stage')
  if (isDisabled(node)) return refusal('disabled')
  const target = still ? boxOf(node) : (guard.boxOf ?? wholeBox)(node)
  if (!target) return refusal('covered')
  if (!probe) writeMark(guard, 'Target', { node, step, nonce, expiresAt: Date.now() + ARMED_MS })
  const missed = readMark(guard, 'Target')?.missed && { missed: true }
  return { ready: true, hitTest: true, action: 'submit', step, target, ...missed }
}

function judgeEvent(guard: Guard, event: Event): void {
  const control = publishControlOf(guard, event)
  if (!control && mayHaveSent(guard) && blockSecondAttempt(event)) return
  const passed = control ? letPass(guard, event, control) : (guard.letsOtherPass?.(event) ?? true)
  if (!passed) blockEvent(event)
  if (!control) return
  if (passed) return removeReviewNotice()
  const reason = whyBlocked(guard, control)
  showReviewNotice(reason, () => whyBlocked(guard, control) !== reason)
}

function whyBlocked(guard: Guard, control: Element): string {
  const reading = readMark(guard, 'Read')?.()
  const afterReload = noticeAfterReload(reading ?? {})
  if (afterReload) return afterReload
  if (!reading?.allowConfirm) return '正在准备或核对最终发布授权，请等待完成。'
  if (reading.error) return '请先按平台页面的提示处理，再点击发布。'
  const lacking = whatLacks(reading)
  if (lacking) return LACKING_NOTICES[lacking]
  const explained = guard.explain?.()
  if (explained) return explained
  const step = publishStepOf(guard, control)
  const { steps = [] } = intentOf(guard, reading.nonce) ?? {}
  if (steps.includes(step)) return whyPassedOnce(guard, steps)
  return needsPress(guard, step) ? '请用鼠标点击发布。' : '本次发布不使用这个按钮。'
}

function mayHaveSent(guard: Guard): boolean {
  return readMark(guard, 'Submitted')?.steps.includes(leavingOf(guard).lastStep) === true
}

function whyPassedOnce(guard: Guard, steps: readonly string[]): string {
  const { lastStep, firstOnlyOpens, dialog } = leavingOf(guard)
  if (steps.includes(lastStep)) return PASSED_NOTICE
  if (dialog()) return '请在平台弹出的窗口中继续发布。'
  const mayBeginAnew = firstOnlyOpens && steps.length === 1
  return mayBeginAnew ? '平台正在处理上一次点击，请稍候再试。' : PASSED_NOTICE
}

/** Only a person leaves the dialog again. Then nothing was sent, and they may begin anew. */
function forgetLeftSteps(guard: Guard, pressed?: Element): void {
  const prior = readMark(guard, 'Submitted')
  const { lastStep, firstOnlyOpens, dialog, forget } = leavingOf(guard)
  if (!prior || prior.steps.includes(lastStep) || !readMark(guard, 'ByHand')) return
  const beginsAnew =
    firstOnlyOpens &&
    prior.steps.length === 1 &&
    pressed !== undefined &&
    isPrimary(guard, pressed) &&
    Date.now() - prior.at >= DIALOG_MS &&
    !dialog()
  if (!beginsAnew && !hasLeftDialog(exitName(guard))) return
  forgetDialogExit(exitName(guard))
  writeMark(guard, 'Submitted', undefined)
  writeMark(guard, 'Withdrawn', prior.nonce)
  forget?.()
}

/** What a control's click is to a person in a window that is theirs, also if it is none of the run's steps. */
function nameStep(guard: Guard, control: Element | undefined): string | undefined {
  if (!control) return undefined
  if (leavingOf(guard).firstOnlyOpens && isPrimary(guard, control)) return ''
  const labels = [publishLabel(control), guardedLabel(control, guard.labels)]
  const label = labels.find((text) => guard.labels.includes(text)) ?? ''
  return stepName(dialogOf(guard, control), label)
}

/** Whether it is the editor's own control, with which a publication begins. */
function isPrimary(guard: Guard, control: Element): boolean {
  return publishStepOf(guard, control) === 'primary' && !dialogOf(guard, control)
}

function leavingOf(guard: Guard) {
  return { dialog: () => confirmingDialog(guard), lastStep: CONFIRMATION, ...guard.leaving }
}

function exitName({ word }: Guard): string {
  return `__vyr${word}Exit`
}

/** A dialog that tells of an outcome doesn't ask any more, whatever it offers to publish besides. */
function confirmingDialog(guard: Guard): Element | undefined {
  const confirming = visiblePublishControls(guard).find(
    (control) => publishStepOf(guard, control) === CONFIRMATION,
  )
  const dialog = confirming && dialogOf(guard, confirming)
  // A preview shows the article, which may say anything.
  const isPreview = guard.preview !== undefined && dialog?.matches(guard.preview)
  return isPreview || !TELLS_OUTCOME.test(wordsOf(dialog)) ? dialog : undefined
}

function letPass(guard: Guard, event: Event, control: Element): boolean {
  forgetLeftSteps(guard, control)
  const reading = readMark(guard, 'Read')?.()
  if (reading?.allowConfirm !== true) return false
  if (reading.error || whatLacks(reading) || isDisabled(control) || guard.obstacle?.(reading))
    return false

  const { nonce } = reading
  const step = publishStepOf(guard, control)
  const prior = intentOf(guard, nonce)
  const lagMs = lagOf(guard, event)
  const at = Date.now() - lagMs
  const continued = prior?.step === step && continues(guard, prior, event, at) ? prior : undefined
  if (!isAllowed(step, reading) || !(continued || isDue(guard, step, nonce))) return false
  // A key would use the step up for nothing.
  if (!continued && event.type === 'click' && !isPressed(event) && needsPress(guard, step))
    return false

  if (reading.automatic === true) {
    const armed = readMark(guard, 'Target')
    if (!event.isTrusted || armed?.node !== control || armed.nonce !== nonce) return false
    if (at > armed.expiresAt) {
      armed.missed = !armed.consumed
      return false
    }
    if (armed.consumed && !continued) return false
    if (event.type !== 'submit') armed.consumed = true
  }
  const steps = [...new Set([...(prior?.steps ?? []), step])]
  const gesture = guard.watchesPress && { eventType: event.type, at: continued?.at ?? at }
  writeMark(guard, 'Submitted', {
    nonce,
    step,
    at,
    steps,
    ...gesture,
    ...guard.intentDetails?.(step),
  })
  writeMark(guard, 'LagMs', lagMs)
  return true
}

/** A busy page hears of a click seconds after it was made. A form's submit is as late as its click. */
function lagOf(guard: Guard, { type, timeStamp }: Event): number {
  if (type === 'submit') return readMark(guard, 'LagMs') ?? 0
  return Math.round(performance.now() - timeStamp)
}

/** In the order in which one gesture fires them. */
function watchedEvents({ watchesPress }: Guard): string[] {
  return watchesPress ? ['mousedown', 'click', 'submit'] : ['click', 'submit']
}

/** The editor's button opens the platform's dialog on the press, and ignores the click. */
function needsPress({ watchesPress }: Guard, step: string): boolean {
  return watchesPress === true && step === 'primary'
}

/** The click of a key has no count. */
function isPressed(event: Event): boolean {
  return (event as MouseEvent).detail > 0
}

function continues(guard: Guard, prior: StagedIntent, { type }: Event, at: number): boolean {
  const order = watchedEvents(guard)
  // People may hold the button down while they think it over.
  const isSameGesture =
    at - prior.at < GESTURE_MS || (type === 'click' && readMark(guard, 'ByHand') === true)
  return isSameGesture && order.indexOf(type) > order.indexOf(prior.eventType ?? 'click')
}

export function whatLacks({ matches, coverReady, aiReady }: Verdict): Lacking | undefined {
  if (!matches) return 'content'
  if (!coverReady) return 'cover'
  return aiReady ? undefined : 'ai'
}

function isDue(guard: Guard, step: string, nonce: string): boolean {
  const prior = intentOf(guard, nonce)
  if (!step || prior?.steps.includes(step)) return false
  return guard.canAdvance?.(step, nonce) ?? (step !== CONFIRMATION || prior !== undefined)
}

function isAllowed(step: string, { allowedStep }: Reading): boolean {
  return !allowedStep || allowedStep === step
}

function intentOf(guard: Guard, nonce: string): StagedIntent | undefined {
  const intent = readMark(guard, 'Submitted')
  return intent?.nonce === nonce ? intent : undefined
}

function readMark<Name extends keyof Marks>({ word }: Pick<Guard, 'word'>, name: Name) {
  return Reflect.get(document, `__vyr${word}${name}`) as Marks[Name] | undefined
}

function writeMark<Name extends keyof Marks>({ word }: Guard, name: Name, value?: Marks[Name]) {
  Reflect.set(document, `__vyr${word}${name}`, value)
}
