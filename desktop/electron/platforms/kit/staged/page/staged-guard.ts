/**
 * The page guard that lets a publication through step by step: first the editor's control, then that of
 * the platform's dialog, each once and only with a permission of its own.
 */
import type { Box } from '../../../../page/hit-test.ts'
import { hostMarks } from '../../../../publishing/window/page/host-marks.ts'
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
import { refuse } from './staged-page.ts'

/** The host clicks at once after it has armed a control. */
const ARMED_MS = 1500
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
}

interface Verdict {
  matches: boolean
  coverReady: boolean
  aiReady: boolean
  error: PlatformProblem | null
}

type Reading = Verdict & StagedGuardInput<object>

interface Marks {
  Read: () => Reading
  Target: { node: Element; step: string; nonce: string; expiresAt: number; consumed?: boolean }
  Submitted: StagedIntent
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
  if (!nonce || reading?.nonce !== nonce) return refuse('guard')
  if (reading.error) return { ...refuse('platform-error'), error: reading.error }
  const lacking = whatLacks(reading)
  if (lacking) return refuse(lacking)
  if (!probe && !reading.allowConfirm) return refuse('authorization')

  const prior = intentOf(guard, nonce)
  const controls = visiblePublishControls(guard)
  const [next, another] = (guard.offered?.(controls) ?? controls)
    .map((node) => ({ node, step: publishStepOf(guard, node) }))
    .filter(({ step }) => isDue(step, prior))
  if (!next || another) return refuse(next ? 'ambiguous' : 'missing')
  const { node, step } = next
  if (!probe && !isAllowed(step, reading)) return refuse('stage')
  if (isDisabled(node)) return refuse('disabled')
  const target = (guard.boxOf ?? wholeBox)(node)
  if (!target) return refuse('covered')
  if (!probe) writeMark(guard, 'Target', { node, step, nonce, expiresAt: Date.now() + ARMED_MS })
  return { ready: true, hitTest: true, action: 'submit', step, target }
}

function judgeEvent(guard: Guard, event: Event): void {
  // The window has been handed to a person, who publishes as they please.
  if (hostMarks().__vyrPublishingManualMode === true) return
  const control = publishControlOf(guard, event)
  if (!control) return
  let passed = false
  try {
    passed = letPass(guard, event, control)
  } finally {
    // Also when the page can't be judged.
    if (!passed) blockEvent(event)
  }
}

function letPass(guard: Guard, event: Event, control: Element): boolean {
  const reading = readMark(guard, 'Read')?.()
  if (reading?.allowConfirm !== true) return false
  if (reading.error || whatLacks(reading) || isDisabled(control)) return false

  const { nonce } = reading
  const step = publishStepOf(guard, control)
  const prior = intentOf(guard, nonce)
  const continued = prior?.step === step && continues(guard, prior, event) ? prior : undefined
  if (!isAllowed(step, reading) || !(continued || isDue(step, prior))) return false

  if (reading.automatic === true) {
    const armed = readMark(guard, 'Target')
    if (!event.isTrusted || armed?.node !== control || armed.nonce !== nonce) return false
    if (Date.now() > armed.expiresAt || (armed.consumed && !continued)) return false
    if (event.type !== 'submit') armed.consumed = true
  }
  const steps = [...new Set([...(prior?.steps ?? []), step])]
  const gesture = guard.watchesPress && { eventType: event.type, at: continued?.at ?? Date.now() }
  writeMark(guard, 'Submitted', { nonce, step, at: Date.now(), steps, ...gesture })
  return true
}

/** In the order in which one gesture fires them. */
function watchedEvents({ watchesPress }: Guard): string[] {
  return watchesPress ? ['mousedown', 'click', 'submit'] : ['click', 'submit']
}

function continues(guard: Guard, { at, eventType = 'click' }: StagedIntent, event: Event): boolean {
  const order = watchedEvents(guard)
  return Date.now() - at < GESTURE_MS && order.indexOf(event.type) > order.indexOf(eventType)
}

function whatLacks({ matches, coverReady, aiReady }: Verdict): string | undefined {
  if (!matches) return 'content'
  if (!coverReady) return 'cover'
  return aiReady ? undefined : 'ai'
}

function isDue(step: string, prior: StagedIntent | undefined): boolean {
  if (!step || prior?.steps.includes(step)) return false
  return step !== 'confirmation' || prior !== undefined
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
