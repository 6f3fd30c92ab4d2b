/** What of the page a skeleton looks at. */
import { all, readableDocument } from '../../../page/elements.ts'
import { boxOf } from '../../../page/hit-test.ts'
import { CONCEALED, HOST_NOTICES, isVisible } from '../../../page/visibility.ts'
import { isEditable, topBoxOf } from '../marked-nodes.ts'

const MARGIN = 40

export const DIALOG_SEL = `[role="dialog"], [aria-modal="true"], [class*="modal" i], [class*="dialog" i],
  [class*="drawer" i], [class*="popover" i], [class*="sidesheet" i], .widgets-pop,
  [class*="guide" i], [class*="ai-assistant" i]`
const TOOLBARS = '[role="toolbar"], [class*="toolbar" i], .edui-editor'

export function viewportSize(): { width: number; height: number } {
  const { clientWidth, clientHeight } = document.documentElement
  return { width: innerWidth || clientWidth || 1200, height: innerHeight || clientHeight || 900 }
}

/** The top document and its larger frames. An editor's frame is one node; its contents are none. */
export function walkedDocuments(): Document[] {
  const frames = all<HTMLIFrameElement>(document, 'iframe').filter((frame) => {
    const { width, height } = boxOf(frame)
    return isVisibleIn(frame) && width >= 120 && height >= 80 && !isEditable(frame)
  })
  const framed = frames.flatMap((frame) => readableDocument(frame) ?? [])
  return [document, ...framed.filter((root) => root.body)]
}

/** Shown, and in the viewport or at most `below` pixels under it. */
export function isVisibleIn(element: Element, below = 3200): boolean {
  if (!isVisible(element, { outside: `${HOST_NOTICES}, ${CONCEALED}`, opacity: true })) return false
  const { x, y, width, height } = topBoxOf(element)
  const viewport = viewportSize()
  const isAcross = x + width >= -MARGIN && x <= viewport.width + MARGIN
  const isDown = y + height >= -MARGIN && y <= viewport.height + below
  return Math.min(width, height) >= 4 && isAcross && isDown
}

export function isInBlockingDialog(element: Element): boolean {
  return element.closest(DIALOG_SEL) !== null && !element.closest(TOOLBARS)
}

type Range = readonly [least: number, most: number]

export function measures(element: Element, across: Range, down: Range): boolean {
  const { width, height } = boxOf(element)
  return width >= across[0] && width <= across[1] && height >= down[0] && height <= down[1]
}
