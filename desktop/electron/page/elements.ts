/** The matches below a root, in document order. */
export function all<Found extends Element = HTMLElement>(
  root: ParentNode,
  selector: string,
): Found[] {
  return [...root.querySelectorAll<Found>(selector)]
}

/** The one item of a list. Of several none is chosen: a guess could act on the wrong thing. */
export function only<Item>(items: readonly Item[]): Item | undefined {
  return items.length === 1 ? items[0] : undefined
}

/** Those that hold none of the others. */
export function innermost<Found extends Element>(elements: readonly Found[]): Found[] {
  return elements.filter((outer) => !elements.some((inner) => encloses(outer, inner)))
}

/** Those that lie in none of the others. */
export function outermost<Found extends Element>(elements: readonly Found[]): Found[] {
  return elements.filter((inner) => !elements.some((outer) => encloses(outer, inner)))
}

export function isLeaf(element: Element): boolean {
  return element.childElementCount === 0
}

/** At most `limit` ancestors, the parent first, and never the document's body. */
export function ancestorsOf(element: Element, limit: number): HTMLElement[] {
  const ancestors: HTMLElement[] = []
  let ancestor = element.parentElement
  while (ancestor && ancestor !== element.ownerDocument.body && ancestors.length < limit) {
    ancestors.push(ancestor)
    ancestor = ancestor.parentElement
  }
  return ancestors
}

/** The element and all its ancestors, the nearest first. */
export function selfAndAncestors(element: Element): Element[] {
  const line: Element[] = []
  for (let next: Element | null = element; next; next = next.parentElement) line.push(next)
  return line
}

/** A frame's document, unless it belongs to another origin or is still empty. */
export function readableDocument(frame: HTMLIFrameElement): Document | undefined {
  return frame.contentDocument?.documentElement ? frame.contentDocument : undefined
}

/** Where an attribute leads from a base; nothing when it is missing or no address. */
export function addressIn(element: Element, attribute: string, base: URL): URL | undefined {
  const value = element.getAttribute(attribute)
  return value !== null && URL.canParse(value, base) ? new URL(value, base) : undefined
}

function encloses(outer: Element, inner: Element): boolean {
  return outer !== inner && outer.contains(inner)
}
