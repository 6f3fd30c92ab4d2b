/** Brings the layout to the one template and cover whose cards hold nothing but the note. */
import { must } from '../shared/refused.ts'
import { isTargetOf, type Reply, type Steps } from '../shared/steps.ts'
import { COVER_SETTINGS } from './layout-contract.ts'

const UNCONFIRMED = 'layout-controls-unconfirmed'
const TEMPLATE_UNCONFIRMED = 'template-switch-unconfirmed'
const SWITCH_MS = 15_000
/** The first scene and a new template paginate the whole note. */
const PAGINATION_MS = 90_000
/** Opening the cover settings makes the platform paint its thumbnails. */
const COVER_PANEL_MS = 60_000
const STILL_SETTLING: readonly unknown[] = [
  'layout-pending',
  'controls-pending',
  'layout-hidden',
  'layout-transition-unconfirmed',
]

type Setting = (typeof COVER_SETTINGS)[number]
type Input = { bindingId: string }

/** Refuses unless every setting is seen in place at the end. */
export async function settleLayout(steps: Steps, bindingId: string): Promise<void> {
  const input = { bindingId }
  let state = await waitForState(steps, input, PAGINATION_MS, () => true)
  must(state, steps.reason(UNCONFIRMED))
  if (state.templateSelectionRequired === true) state = await selectTemplate(steps, input, state)
  for (const setting of COVER_SETTINGS) {
    must(typeof state[setting.flag] === 'boolean', UNCONFIRMED)
    if (!state[setting.flag]) state = await makeSetting(steps, input, setting)
  }
  must(isSettled(state), UNCONFIRMED)
}

export function isSettled(state: Reply): boolean {
  return isLaidOut(state) && COVER_SETTINGS.every(({ flag }) => state[flag] === true)
}

async function selectTemplate(steps: Steps, input: Input, state: Reply): Promise<Reply> {
  const showsList = (seen: Reply) => seen.templatePanelVisible === true
  if (!showsList(state)) {
    must(await steps.click('layout-template-tab', input), steps.reason(TEMPLATE_UNCONFIRMED))
    must(await waitForState(steps, input, SWITCH_MS, showsList), TEMPLATE_UNCONFIRMED)
  }
  must(await steps.click('layout-template-select', input), steps.reason(TEMPLATE_UNCONFIRMED))
  const isCompatible = (seen: Reply) => seen.templateSelectionRequired !== true
  const compatible = await waitForState(steps, input, PAGINATION_MS, isCompatible)
  must(compatible, steps.reason(TEMPLATE_UNCONFIRMED))
  return compatible
}

async function makeSetting(steps: Steps, input: Input, { flag, action }: Setting): Promise<Reply> {
  const target = await steps.read(`${action}-target`, input)
  // A click on a switch that has gone off meanwhile would turn it on again.
  if (target.ready !== false || target.reason !== 'already-set') {
    must(isTargetOf(action, target), UNCONFIRMED)
    must(await steps.click(action, input), steps.reason('layout-gesture-unconfirmed'))
  }
  const limitMs = flag === 'coverPanelVisible' ? COVER_PANEL_MS : SWITCH_MS
  const state = await waitForState(steps, input, limitMs, (seen) => seen[flag] === true)
  must(state, UNCONFIRMED)
  return state
}

/** Undefined when the page refuses for good or the time is up. */
async function waitForState(
  steps: Steps,
  input: Input,
  limitMs: number,
  holds: (state: Reply) => boolean,
): Promise<Reply | undefined> {
  const until = steps.now() + limitMs
  while (steps.live() && steps.now() < until) {
    const state = await steps.read('layout-controls-state', input)
    if (isLaidOut(state) && holds(state)) return state
    if (state.reason && !STILL_SETTLING.includes(state.reason)) break
    await steps.pause()
  }
  return undefined
}

function isLaidOut(state: Reply): boolean {
  return state.ready === true && state.phase === 'layout'
}
