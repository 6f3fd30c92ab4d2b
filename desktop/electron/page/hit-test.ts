export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** In the viewport of the element's own document, as plain data. */
export function boxOf(element: Element): Box {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x, y, width, height }
}

/** At once: a page that scrolls smoothly would be measured, or clicked, on its way. */
export function scrollToCentre(element: Element): void {
  element.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' })
}

/** Whether a click on the centre of the box would reach the element or something in it. */
export function isHitAtCentre(element: Element, box = boxOf(element)): boolean {
  const hit = element.ownerDocument.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2)
  return element.contains(hit)
}

/** The element's box, when it lies in view and nothing covers its centre. */
export function uncoveredBox(element: Element): Box | undefined {
  const box = boxOf(element)
  return box.width > 0 && box.height > 0 && isHitAtCentre(element, box) ? box : undefined
}

/** Carries a box out of a frame into the document around it, unless something covers it there. */
export function uncoveredBoxAround(frame: HTMLIFrameElement, inner: Box): Box | undefined {
  const outer = boxOf(frame)
  const scaleX = outer.width / frame.offsetWidth || 1
  const scaleY = outer.height / frame.offsetHeight || 1
  const box = {
    x: outer.x + (frame.clientLeft + inner.x) * scaleX,
    y: outer.y + (frame.clientTop + inner.y) * scaleY,
    width: inner.width * scaleX,
    height: inner.height * scaleY,
  }
  return Object.values(box).every(Number.isFinite) && isHitAtCentre(frame, box) ? box : undefined
}
