/**
 * The standard's way of parsing takes time and memory in the square of a body's length when the body
 * is built for it, and the host has only one thread. No article comes near the bounds set here.
 */
import {
  defaultTreeAdapter,
  html,
  Parser,
  Token,
  type DefaultTreeAdapterMap,
  type DefaultTreeAdapterTypes,
} from 'parse5'

type Element = DefaultTreeAdapterTypes.Element

/** Deeper elements are put side by side, as browsers do from some depth on. */
const MAX_OPEN_ELEMENTS = 128

/** Misnested tags deepen a tree without being open. No walk runs out of stack at this depth. */
const MAX_DEPTH = 512

/** The parser adds elements of its own, and opens unclosed formatting again in every paragraph. */
const MAX_IMPLIED_ELEMENTS = 100_000

export class HtmlTooLargeError extends Error {}

/** The element that holds what the source describes. */
export function parseBounded(source: string): Element {
  let elementsLeft = source.split('<').length + MAX_IMPLIED_ELEMENTS
  const treeAdapter: typeof defaultTreeAdapter = {
    ...defaultTreeAdapter,
    createElement(...description) {
      elementsLeft -= 1
      if (elementsLeft < 0) throw new HtmlTooLargeError('The body has too many elements')
      return defaultTreeAdapter.createElement(...description)
    },
  }
  const context = defaultTreeAdapter.createElement('div', html.NS.HTML, [])
  // With scripting on, the markup inside <noscript> would count as text.
  const parser = ShallowParser.getFragmentParser(context, { treeAdapter, scriptingEnabled: false })
  parser.tokenizer.write(source, true)
  // Not `getFragment`, which moves the children out one by one from the front of their list.
  const root = parser.document.childNodes[0] as Element
  assertShallow(root, 0)
  return root
}

class ShallowParser extends Parser<DefaultTreeAdapterMap> {
  override onStartTag(token: Token.TagToken): void {
    if (this.openElements.stackTop >= MAX_OPEN_ELEMENTS) this.closeInnermost()
    super.onStartTag(token)
  }

  /** By its end tag, so that the parser stays in a state that it knows. */
  private closeInnermost(): void {
    const tagName = (this.openElements.current as Element).tagName.toLowerCase()
    this.onEndTag({
      type: Token.TokenType.END_TAG,
      tagName,
      tagID: html.getTagID(tagName),
      selfClosing: false,
      ackSelfClosing: false,
      attrs: [],
      location: null,
    })
  }
}

function assertShallow(element: Element, depth: number): void {
  if (depth > MAX_DEPTH) throw new HtmlTooLargeError('The body is nested too deeply')
  for (const child of element.childNodes) {
    if (defaultTreeAdapter.isElementNode(child)) assertShallow(child, depth + 1)
  }
}
