import { boxOf, scrollToCentre, type Box } from '../../page/hit-test.ts'
import { isHazardousAiTargetText } from '../label-rules.ts'
import { frameAround, labelsOf, topBoxOf } from './marked-nodes.ts'

const CONTROL_WRAPPERS =
  'button,label,[role="button"],[role="combobox"],.ant-select,.cheetah-checkbox-wrapper,.w-radio'

export type HitPoint =
  | { ready: true; hitTest: true; target: Box }
  | { ready: false; hitTest: false; reason: 'obscured'; target: Box }
  | { ready: false; reason: 'missing' | 'hidden' }

/** Where a native click reaches the element. One that can be hit where it stands isn't scrolled. */
export function resolveHitPoint(element: HTMLElement | undefined): HitPoint {
  // While the service was thinking, the page may have given the element another meaning.
  if (!element?.isConnected || hasTurnedHazardous(element)) {
    return { ready: false, reason: 'missing' }
  }
  const first = measure(element)
  if (first.ready || first.reason === 'hidden') return first
  scrollToCentre(element)
  return measure(element)
}

/** What a click on the element's centre would land on. */
export function hitAtCentre(element: Element): Element | null {
  return elementAt(element.ownerDocument, boxOf(element))
}

export function elementAt(root: Document, { x, y, width, height }: Box): Element | null {
  return root.elementFromPoint(x + width / 2, y + height / 2)
}

function hasTurnedHazardous(element: HTMLElement): boolean {
  return labelsOf(element).some(isHazardousAiTargetText)
}

function measure(element: HTMLElement): HitPoint {
  const target = topBoxOf(element)
  if (target.width <= 0 || target.height <= 0) return { ready: false, reason: 'hidden' }
  const frame = frameAround(element)
  const isInView =
    fitsIn(element.ownerDocument.defaultView ?? window, boxOf(element)) && fitsIn(window, target)
  const isFrameUncovered = !frame || frame.contains(elementAt(document, target) ?? frame)
  return isInView && isReached(element) && isFrameUncovered
    ? { ready: true, hitTest: true, target }
    : { ready: false, hitTest: false, reason: 'obscured', target }
}

function fitsIn({ innerWidth, innerHeight }: Window, { x, y, width, height }: Box): boolean {
  return x >= 0 && y >= 0 && x + width <= innerWidth && y + height <= innerHeight
}

/** UI kits cover a control with another part of itself. */
function isReached(element: Element): boolean {
  const hit = hitAtCentre(element)
  if (!hit || element.contains(hit) || hit.contains(element)) return true
  return element.closest(CONTROL_WRAPPERS)?.contains(hit) === true
}
