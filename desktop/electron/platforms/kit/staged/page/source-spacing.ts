import { parseInert, textNodesOf } from '../../../../page/editing.ts'

const SPACES = /[ \t\r\n]+/gu
const LINE_ENDS = 'article,div,p,h1,h2,h3,h4,h5,h6,ul,ol,li,blockquote,pre,figure,figcaption,hr,br'

/**
 * The markup with only the white space that a browser shows of it. An editor that keeps white space
 * would make a line or an empty paragraph of each line break in the source.
 */
export function withoutSourceSpacing(html: string): string {
  const template = document.createElement('template')
  template.content.append(parseInert(html))
  for (const node of textNodesOf(template.content)) {
    const { parentElement: parent, previousSibling, nextSibling } = node
    if (parent?.closest('pre')) continue
    let text = node.data.replaceAll(SPACES, ' ')
    if (endsLine(previousSibling ?? parent)) text = text.replace(/^ /u, '')
    if (endsLine(nextSibling ?? parent)) text = text.replace(/ $/u, '')
    node.data = text
  }
  return template.innerHTML
}

/** Nothing at all is the markup's beginning or end. */
function endsLine(neighbour: Node | null): boolean {
  return !neighbour || (neighbour instanceof Element && neighbour.matches(LINE_ENDS))
}
