import type { DeclarationState } from '../../../../kit/common-commands.ts'
import { attemptSlots, type DeclarationAttempt } from './attempt-slots.ts'
import { findDeclarationControl, type DeclarationControl } from './declaration-control.ts'

const UNAVAILABLE = { available: false, verified: false }
const READBACK_PHASES = new Set(['failed', 'selected', 'observed', 'confirmed'])

/** A choice in the select counts once two reads in a row have seen it: the form may take it back. */
export function readDeclaration(): DeclarationState {
  const attempt = attemptSlots().__vyrXhsAiDeclaration
  const control = findOwnControl()
  if (attempt && READBACK_PHASES.has(attempt.phase)) {
    const isSeen = control?.kind === 'select' && control.selected && isOf(attempt, control)
    const wasSeen = attempt.phase === 'observed' || attempt.phase === 'confirmed'
    if (isSeen) attempt.phase = wasSeen ? 'confirmed' : 'observed'
    else attempt.phase = 'selected'
  }
  return stateOf(control)
}

/** Only the older checkbox is clicked from within the page; the select takes nothing but native input. */
export function writeDeclaration(attemptNonce: string | undefined): DeclarationState {
  const control = findOwnControl()
  if (control?.kind === 'select') return { available: true, verified: false }
  if (!control || control.selected) return stateOf(control)
  if (attemptNonce) {
    const attempt = attemptSlots().__vyrXhsAiDeclaration
    if (attempt?.attemptNonce !== attemptNonce || attempt.phase !== 'legacy') return UNAVAILABLE
    attempt.phase = 'legacy-complete'
  }
  const clicked = control.box ?? control.node
  clicked.click()
  return stateOf(findOwnControl())
}

/** Once an attempt has begun, no other checkbox stands in for its control. */
function findOwnControl(): DeclarationControl | undefined {
  const attempt = attemptSlots().__vyrXhsAiDeclaration
  const control = findDeclarationControl()
  return control?.kind === 'legacy' && attempt && !isOf(attempt, control) ? undefined : control
}

function stateOf(control: DeclarationControl | undefined): DeclarationState {
  if (!control) return UNAVAILABLE
  const attempt = attemptSlots().__vyrXhsAiDeclaration
  const isReadBack =
    control.kind === 'legacy' ||
    !attempt ||
    (attempt.phase === 'confirmed' && isOf(attempt, control))
  return { available: true, verified: control.selected && isReadBack }
}

function isOf({ href, control: recorded }: DeclarationAttempt, control: DeclarationControl) {
  if (href !== location.href || recorded.node !== control.node) return false
  return recorded.kind === 'legacy' && control.kind === 'legacy'
    ? recorded.box === control.box
    : recorded.kind === control.kind
}
