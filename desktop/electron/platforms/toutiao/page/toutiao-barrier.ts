/** What forbids focusing or editing a field. */
import { all, outermost, selfAndAncestors } from '../../../page/elements.ts'
import type { Viewport } from '../toutiao-commands.ts'
import { allShown } from './toutiao-controls.ts'

export const DIALOG_CLASSES =
  '[class*="modal"],[class*="Modal"],[class*="dialog"],[class*="Dialog"]'

const DIALOGS = 'dialog[open],[role="dialog"],[role="alertdialog"],[aria-modal="true"]'
const LAUNCHERS = 'button,a,input,select,textarea,[role="button"],[aria-haspopup]'
const LAUNCHER_CLASS = /(?:^|[-_])(?:btn|button|trigger|toggle)(?:$|[-_])/iu
const ASSISTANTS =
  '.byte-drawer-wrapper.ai-assistant-drawer,.ai-assistant-panel.ai-assistant-panel-in-drawer'
const CLIPPING = new Set(['hidden', 'clip', 'auto', 'scroll'])

/** The reason; empty when nothing does. A dialog counts even where it doesn't cover the field. */
export function focusBarrier(
  field: Element,
  viewport: Viewport = { width: innerWidth, height: innerHeight },
): string {
  if (!field.isConnected || !isRendered(field, viewport)) return 'field-hidden'
  if (selfAndAncestors(field).some(takesNoInput)) return 'field-not-editable'
  const layers = all(document, `${DIALOGS},${DIALOG_CLASSES}`).filter(isLayer)
  if (layers.some((layer) => isRendered(layer, viewport))) return 'modal-open'
  return openAssistants().length > 0 ? 'assistant-open' : ''
}

export function openAssistants(): HTMLElement[] {
  return outermost(allShown(document, ASSISTANTS))
}

export function isPositive(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0
}

/** A button that only opens a dialog often has the word in its class too. */
function isLayer(element: Element): boolean {
  if (element.matches(DIALOGS)) return true
  const isLauncher = [...element.classList].some((name) => LAUNCHER_CLASS.test(name))
  return !isLauncher && !element.matches(LAUNCHERS)
}

function takesNoInput(element: Element): boolean {
  return (
    element.matches('[aria-disabled="true"],fieldset[disabled]') ||
    getComputedStyle(element).pointerEvents === 'none'
  )
}

/** Whether some of it is left once its ancestors and the viewport have cut it. */
function isRendered(element: Element, viewport: Viewport): boolean {
  const lineage = selfAndAncestors(element)
  if (lineage.some(isConcealed)) return false
  let { left, right, top, bottom } = element.getBoundingClientRect()
  const cutAcross = (from: number, to: number) => {
    left = Math.max(left, from)
    right = Math.min(right, to)
  }
  const cutDown = (from: number, to: number) => {
    top = Math.max(top, from)
    bottom = Math.min(bottom, to)
  }
  for (const ancestor of lineage.slice(1)) {
    const { overflowX, overflowY } = getComputedStyle(ancestor)
    const box = ancestor.getBoundingClientRect()
    if (CLIPPING.has(overflowX)) cutAcross(box.left, box.right)
    if (CLIPPING.has(overflowY)) cutDown(box.top, box.bottom)
  }
  if (isPositive(viewport.width)) cutAcross(0, viewport.width)
  if (isPositive(viewport.height)) cutDown(0, viewport.height)
  return right > left && bottom > top
}

function isConcealed(element: Element): boolean {
  const style = getComputedStyle(element)
  return (
    element.matches('[hidden],[inert],[aria-hidden="true"]') ||
    style.display === 'none' ||
    style.visibility !== 'visible' ||
    style.opacity === '0' ||
    style.contentVisibility === 'hidden' ||
    style.getPropertyValue('clip') !== 'auto' ||
    style.clipPath !== 'none'
  )
}
