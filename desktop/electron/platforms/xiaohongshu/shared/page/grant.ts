import { boxOf, isHitAtCentre, type Box } from '../../../../page/hit-test.ts'
import type { PageClickTarget } from '../../../../publishing/window/command-contract.ts'
import { refusal } from '../../../kit/page/page-basics.ts'
import type { Refusal } from './latch.ts'

interface GrantRules {
  action: string
  /** How much of the control must lie in the viewport. */
  box: 'centre' | 'whole'
  isUsable: (control: Element) => boolean
}

/**
 * Tells where a native click would reach a control. Whatever else than an element `resolve` answers is
 * passed on. Its own refusals are "control-disabled", "control-changed", "target-outside-viewport" and
 * "obscured"; which of them latch is the caller's business.
 */
export function grant<Other>(
  resolve: () => Element | Other,
  { action, box: needed, isUsable }: GrantRules,
): PageClickTarget | Refusal | Other {
  const control = resolve()
  if (!(control instanceof Element)) return control
  if (!isUsable(control)) return refusal('control-disabled')
  control.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })

  // A page that renders anew must never turn an old box into a click on a new control.
  const again = resolve()
  if (!(again instanceof Element)) return again
  if (again !== control) return refusal('control-changed')
  if (!isUsable(control)) return refusal('control-disabled')

  const target = boxOf(control)
  if (!liesInViewport(target, needed)) return refusal('target-outside-viewport')
  if (!isHitAtCentre(control, target)) return refusal('obscured')
  return { ready: true, hitTest: true, action, step: action, target }
}

function liesInViewport({ x, y, width, height }: Box, needed: GrantRules['box']): boolean {
  const fits = (start: number, length: number, room: number) => {
    const centre = start + length / 2
    const isWhole = start >= 0 && start + length <= room
    return length > 0 && centre >= 0 && centre < room && (needed === 'centre' || isWhole)
  }
  return fits(x, width, innerWidth) && fits(y, height, innerHeight)
}
