/**
 * The page guard that lets a publication through step by step: first the editor's control, then that of
 * the platform's dialog, each once and only with a permission of its own.
 */
import type { Box } from '../../../../page/hit-test.ts'
import { hostMarks } from '../../../../publishing/window/page/host-marks.ts'
import { refusal } from '../../page/page-basics.ts'
import { blockEvent } from '../../page/review-state.ts'
import type {
  PlatformProblem,
  StagedCommands,
  StagedGuardInput,
  StagedIntent,
  StagedSpec,
  SubmitTarget,
} from '../staged-commands.ts'
import {
  isDisabled,
  publishControlOf,
  publishStepOf,
  visiblePublishControls,
  wholeBox,
  type PublishControls,
} from './publish-controls.ts'

/** The host clicks at once after it has armed a control. */
export const ARMED_MS = 1500
/** Within this time a later event of the same gesture counts as part of the first. */
const GESTURE_MS = 1000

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
  /** Whether an event passes that comes from no publish control. Otherwise all of them do. */
  letsOtherPass?: (event: Event) => boolean
}

export interface Verdict {
  matches: boolean
  coverReady: boolean
  aiReady: boolean
  error: PlatformProblem | null
}

type Reading = Verdict & StagedGuardInput<object>

interface ArmedTarget {
  node: Element
  step: string
  nonce: string
  expiresAt: number
  consumed?: boolean
  /** Its click was made after the time, and blocked. */
  missed?: boolean
}

interface Marks {
  Read: () => Reading
  Target: ArmedTarget
  Submitted: StagedIntent
  /** Of the event that passed last. */
  LagMs: number
  GuardBound: true
}

type Guard = Omit<StagedGuard, 'judge'>

/** The commands `guard`, `intent` and `submit-target`. */
export function stagedGuardCommands<Spec extends object>(guard: StagedGuard<Spec>) {
  return {
    guard: (input: StagedGuardInput<Spec>) => install(guard, input),
    intent: () => readStagedIntent(guard),
    'submit-target': (input: StagedCommands['submit-target']['input']) => offerStep(guard, input),
  }
}

export function readStagedIntent(guard: Pick<Guard, 'word'>): StagedIntent | null {
  return readMark(guard, 'Submitted') ?? null
}

function install<Spec extends object>(guard: StagedGuard<Spec>, input: StagedGuardInput<Spec>) {
  if (!input.allowConfirm) writeMark(guard, 'Target', undefined)
  writeMark(guard, 'Read', () => ({ ...input, ...guard.judge(input) }))
  if (!readMark(guard, 'GuardBound')) {
    writeMark(guard, 'GuardBound', true)
    for (const type of watchedEvents(guard)) {
      document.addEventListener(type, (event) => judgeEvent(guard, event), true)
    }
  }
  return { installed: true }
}

/** A probe only names the next step. Otherwise its control is armed for the click that follows. */
function offerStep(
  guard: Guard,
  { nonce, probe }: StagedCommands['submit-target']['input'],
): SubmitTarget {
  const reading = readMark(guard, 'Read')?.()
  if (!nonce || reading?.nonce !== nonce) return refusal('guard')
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
  const target = (guard.boxOf ?? wholeBox)(node)
  if (!target) return refusal('covered')
  if (!probe) writeMark(guard, 'Target', { node, step, nonce, expiresAt: Date.now() + ARMED_MS })
  const missed = readMark(guard, 'Target')?.missed && { missed: true }
  return { ready: true, hitTest: true, action: 'submit', step, target, ...missed }
}

function judgeEvent(guard: Guard, event: Event): void {
  // The window has been handed to a person, who publishes as they please.
  if (hostMarks().__vyrPublishingManualMode === true) return
  const control = publishControlOf(guard, event)
  let passed = false
  try {
    passed = control ? letPass(guard, event, control) : (guard.letsOtherPass?.(event) ?? true)
  } finally {
    // Also when the page can't be judged.
    if (!passed) blockEvent(event)
  }
}

function letPass(guard: Guard, event: Event, control: Element): boolean {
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

function continues(guard: Guard, prior: StagedIntent, { type }: Event, at: number): boolean {
  const order = watchedEvents(guard)
  return (
    at - prior.at < GESTURE_MS && order.indexOf(type) > order.indexOf(prior.eventType ?? 'click')
  )
}

export function whatLacks({ matches, coverReady, aiReady }: Verdict): string | undefined {
  if (!matches) return 'content'
  if (!coverReady) return 'cover'
  return aiReady ? undefined : 'ai'
}

function isDue(guard: Guard, step: string, nonce: string): boolean {
  const prior = intentOf(guard, nonce)
  if (!step || prior?.steps.includes(step)) return false
  return guard.canAdvance?.(step, nonce) ?? (step !== 'confirmation' || prior !== undefined)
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
