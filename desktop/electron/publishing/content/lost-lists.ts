import type { PublishingPlatform } from '../publishing-platforms.ts'
import {
  findElements,
  innerText,
  textContent,
  type HtmlElement,
  type HtmlNode,
} from './inert-html.ts'

/** The lists whose numbers the platform would lose, or count wrongly. */
export function lostLists(
  body: HtmlElement,
  { picturesLoseLists, longItems }: PublishingPlatform,
): Set<HtmlElement> {
  const lists = findElements(body, 'ol')
  if (picturesLoseLists && findElements(body, 'img').length > 0) return new Set(lists)
  if (!longItems) return new Set()
  const changed = longItems === 'split' ? splitLists(lists) : innerLists(body)
  return new Set([...changed, ...listsBehindLists(body)])
}

/** Beside steps that are text, their parts would begin with 1 once more. */
function splitLists(lists: HtmlElement[]): HtmlElement[] {
  const long = lists.filter(hasLongItem)
  return [...long, ...long.flatMap(partsOfSteps)]
}

const hasLongItem = (list: HtmlElement) =>
  findElements(list, 'li').some((item) => innerText(item).trim().includes('\n'))

const partsOfSteps = ({ children }: HtmlElement) =>
  children.flatMap((item) => (item.kind === 'element' ? item.children : [])).filter(isNumbered)

const isNumbered = (node: HtmlNode): node is HtmlElement =>
  node.kind === 'element' && node.tag === 'ol'

const innerLists = (body: HtmlElement) =>
  findElements(body, 'li', 'blockquote').flatMap((element) => findElements(element, 'ol'))

/** The same editors make one list of two that have nothing between them, and count on. */
function listsBehindLists(body: HtmlElement): HtmlElement[] {
  return [body, ...findElements(body)].flatMap(({ children }) => {
    const blocks = children.filter((child) => child.kind === 'element').filter(showsSomething)
    return blocks.filter((block, index) => isNumbered(block) && blocks[index - 1]?.tag === 'ol')
  })
}

const showsSomething = (block: HtmlElement) =>
  block.tag !== 'p' || textContent(block).trim() || findElements(block, 'img').length > 0
