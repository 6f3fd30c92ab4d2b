import { isWhole } from '#bridge/shapes.ts'
import type { ImageAnswer } from '../kit/staged/staged-commands.ts'

const CROP_FACTS = [
  'originals',
  'layers',
  'results',
  'previews',
  'totalImages',
  'blob',
  'sameLayer',
  'sameBackground',
]

/** How the cover's dialog stood, for a message. Nothing that a page could write freely gets into it. */
export function coverDiagnosticText(answer: ImageAnswer): string {
  const { diagnostic } = answer
  const state = stateOf(answer)
  if (!diagnostic) return state
  return `${state} / ${CROP_FACTS.map((name) => figure(diagnostic[name])).join(',')}`
}

function stateOf({ reason, clicked, confirmed }: ImageAnswer): string {
  if (typeof reason === 'string' && /^[a-z\d-]{1,60}$/u.test(reason)) return reason
  if (clicked) return 'clicked'
  return confirmed ? 'dialog-closed' : 'waiting'
}

function figure(value: unknown): number | '?' {
  if (typeof value === 'boolean') return Number(value)
  return isWhole(value, 0) && value <= 100 ? value : '?'
}
