/** Reduces an article's body to what every platform's editor takes, and to what can't act there. */
import {
  findElements,
  replaceElements,
  tagSet,
  textContent,
  type HtmlElement,
  type HtmlNode,
} from './inert-html.ts'
import { normalizePublishingText } from './publishing-text.ts'

const allowedTags = tagSet(
  'article div p h1 h2 h3 h4 h5 h6 strong b em i u s a ul ol li blockquote pre code br hr figure figcaption img',
)
/** These go with all that they hold. */
const unsafeTags = tagSet(
  'script style head meta link base template form input button select textarea',
)
/** Dropping these would publish less than the author wrote. */
const unsupportedTags = tagSet('iframe object embed video audio canvas svg math table')

const FILE_NAME = /^[^/\\<>\r\n]{1,180}\.(?:png|jpe?g|gif|webp)$/iu

/** Any tag in none of the lists gives way to its children. */
export function cleanElements(parent: HtmlElement, refuseUnsupported: () => never): void {
  const kept: HtmlNode[] = []
  const visit = (node: HtmlNode): void => {
    if (node.kind !== 'element') {
      kept.push(node)
    } else if (unsupportedTags.has(node.tag)) {
      refuseUnsupported()
    } else if (allowedTags.has(node.tag)) {
      cleanElements(node, refuseUnsupported)
      node.attributes = keptAttributes(node)
      kept.push(node)
    } else if (!unsafeTags.has(node.tag)) {
      node.children.forEach(visit)
    }
  }
  parent.children.forEach(visit)
  parent.children = kept
}

/** Platforms show the title themselves, so a body that opens with it would say it twice. */
export function removeLeadingTitle(body: HtmlElement, titles: readonly string[]): void {
  const [first] = findElements(body, 'h1', 'h2', 'p', 'li', 'blockquote', 'pre', 'img')
  if (first?.tag !== 'h1') return
  const heading = normalizePublishingText(textContent(first))
  if (!titles.some((title) => normalizePublishingText(title) === heading)) return
  replaceElements(body, (element) => (element === first ? [] : undefined))
}

/** An image from the album comes with its file's name as caption, which no reader wants. */
export function removeFileNameCaptions(body: HtmlElement): void {
  for (const figure of findElements(body, 'figure')) {
    const image = onlyChild(figure, 'img')
    const caption = onlyChild(figure, 'figcaption')
    if (!image || !caption || findElements(caption).length > 0) continue
    const text = textContent(caption).trim().normalize('NFC')
    const alt = (image.attributes.get('alt') ?? '').trim().normalize('NFC')
    if (text === alt && FILE_NAME.test(text)) {
      figure.children = figure.children.filter((child) => child !== caption)
    }
  }
}

/** The one element with this tag at any depth, if it is a direct child. */
function onlyChild(parent: HtmlElement, tag: string): HtmlElement | undefined {
  if (!parent.children.some((child) => child.kind === 'element' && child.tag === tag))
    return undefined
  const [first, second] = findElements(parent, tag)
  return second ? undefined : first
}

function keptAttributes({ tag, attributes }: HtmlElement): Map<string, string> {
  if (tag === 'img')
    return new Map([...attributes].filter(([name]) => name === 'src' || name === 'alt'))
  const href = tag === 'a' ? webAddress(attributes.get('href') ?? '') : undefined
  return new Map(href ? [['href', href]] : [])
}

function webAddress(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const { protocol, username, password, href } = new URL(address)
  return (protocol === 'https:' || protocol === 'http:') && !username && !password
    ? href
    : undefined
}
