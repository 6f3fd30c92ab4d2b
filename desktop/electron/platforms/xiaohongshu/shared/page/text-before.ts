/** The text nodes before a node, joined as they are. Null when it isn't met within the limits. */
export function textBefore(
  root: Node,
  node: Node,
  { maxNodes = Infinity, maxText = Infinity } = {},
): string | null {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  let text = ''
  for (let visited = 0; visited < maxNodes && walker.nextNode(); visited++) {
    const { currentNode } = walker
    if (currentNode === node) return text
    text += currentNode.nodeValue ?? ''
    if (text.length > maxText) break
  }
  return null
}
