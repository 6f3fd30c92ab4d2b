/** The one publish click at a control that the platform's own commands and guard don't know. */
import { elementAt, resolveHitPoint } from '../../../../assist/page/hit-point.ts'
import {
  findNode,
  frameAround,
  shownText,
  SUBMIT_CLICKED,
} from '../../../../assist/page/marked-nodes.ts'
import type { Box } from '../../../../page/hit-test.ts'
import { hostMarks } from '../../page/host-marks.ts'
import { heldNodes } from './named-nodes.ts'
import { noteUse, wasUsed } from './used-controls.ts'

const PERMIT_MS = 800
const CLICKED = `[${SUBMIT_CLICKED}="1"]`
const DISABLED = ':disabled,[aria-disabled="true"],[inert]'

/** The fixed command offers this control, so it isn't missing; once clicked, it has had its turn. */
export function noteFixedControl(target: Box) {
  const hit = elementAt(document, target)
  if (!hit) return undefined
  noteUse(hit, 'offered')
  return { hasSubmitted: hit.closest(CLICKED) !== null || wasUsed(hit, ['submitted']) }
}

export function holdSubmitControl({ nodeId }: { nodeId: number }) {
  const control = findNode(nodeId)
  heldNodes().__vyrAiSubmitControl = control && { control, label: shownText(control) }
  return aimAtHeldControl()?.point
}

/** Has the page's guard stand aside for the click that follows at once. */
export function openSubmitPermit({ wechatRecord }: { wechatRecord?: object }) {
  const aimed = aimAtHeldControl()
  if (!aimed?.point.ready) return undefined
  const [held, marks] = [heldNodes(), hostMarks()]
  aimed.control.setAttribute(SUBMIT_CLICKED, '1')
  noteUse(elementAt(document, aimed.point.target) ?? aimed.control, 'submitted')
  marks.__vyrPublishingManualMode = true
  clearTimeout(held.__vyrAiSubmitPermitTimer)
  held.__vyrAiSubmitPermitTimer = setTimeout(() => {
    if (!marks.__vyrPublishingRetained) marks.__vyrPublishingManualMode = false
  }, PERMIT_MS)
  if (wechatRecord) held.__vyrWechatMpSubmitted = { ...wechatRecord, at: Date.now() }
  return aimed.point
}

function aimAtHeldControl() {
  const { control, label } = heldNodes().__vyrAiSubmitControl ?? {}
  if (!control || frameAround(control) || shownText(control) !== label) return undefined
  const point = resolveHitPoint(control)
  // The named node may only wrap the button that the click would land on.
  const hit = point.ready ? elementAt(document, point.target) : null
  return isOffLimits(control) || (hit && isOffLimits(hit)) ? undefined : { control, point }
}

function isOffLimits(element: Element): boolean {
  const isUsed = wasUsed(element, ['offered', 'submitted', 'prepared'])
  return isUsed || element.closest(`${CLICKED},${DISABLED}`) !== null
}
