import { all, ancestorsOf, readableDocument } from '../../../page/elements.ts'
import { compact } from '../../../page/page-text.ts'

/** Where platforms show what their users wrote: cards of older works, and the phone beside an editor. */
const USERS_WORKS = [
  '.article-card, .opus-card, .c-m-c-container, .publish_hover_content',
  '.client_pages_content_v2_components_articleItem, .contents-publish-content_list_item',
  '.src-main-page-ContentManage-Card-index-module-card, .article-content > .article-content-info',
  '[class*="video-card"], [class*="note-card"], [class*="work-card"], [class*="content-card"]',
  '[class*="mass-appmsg"], [class*="phone-screen"]',
].join(', ')

const WRITING_FIELDS = '[contenteditable="true"], textarea, input[type="text"], input:not([type])'
/** Shorter words stand in many an article by chance; as a whole line of it they are its own. */
const TELLING_LENGTH = 10
const MAX_PARAGRAPH_DEPTH = 4
const MARKDOWN_ADDRESS = /\]\([^)\n]*\)/gu

type ReadElement = (element: Element) => string

/**
 * Reads the compact shown text of many elements of a page, and looks at each node only once. What is
 * hidden, an icon's title, a style or a script is never shown. `isLeftOut` may drop more.
 */
export function shownTextReader(
  isLeftOut: (element: Element, text: string) => boolean = () => false,
): ReadElement {
  const known = new Map<Element, string>()
  const read: ReadElement = (element) => {
    const before = known.get(element)
    if (before !== undefined) return before
    const text = readAnew(element)
    const own = text && isLeftOut(element, text) ? '' : text
    known.set(element, own)
    return own
  }
  const readAnew = (element: Element): string => {
    if (element.childNodes.length === 0 || element.localName === 'svg') return ''
    const { display, visibility } = getComputedStyle(element)
    if (display === 'none') return ''
    let text = ''
    for (let child = element.firstChild; child; child = child.nextSibling) {
      if (child instanceof Element) text += read(child)
      else if (visibility === 'visible' && child instanceof Text) text += compact(child.data)
    }
    return text
  }
  return read
}

/** Reads what the platform says by itself, wherever the page repeats what its users have written. */
export function platformWordsReader(title: string): ReadElement {
  const lines = `\n${writtenLines(title).join('\n')}\n`
  const article = lines.replaceAll('\n', '')
  const read = shownTextReader((element, text) => {
    if (element.matches(USERS_WORKS)) return true
    const words = lettersOf(text)
    return words.length < TELLING_LENGTH ? lines.includes(`\n${words}\n`) : article.includes(words)
  })
  // A few bold words are told by the paragraph that they stand in.
  return (element) =>
    element.closest(USERS_WORKS) ||
    ancestorsOf(element, MAX_PARAGRAPH_DEPTH).some((outer) => !read(outer))
      ? ''
      : read(element)
}

/** The lines of all that stands in the page's fields. */
function writtenLines(title: string): string[] {
  const frames = all<HTMLIFrameElement>(document, 'iframe').flatMap(
    (frame) => readableDocument(frame) ?? [],
  )
  const texts = [document, ...frames]
    .flatMap((page) => all<HTMLInputElement>(page, WRITING_FIELDS))
    .map((field) => field.value ?? field.innerText)
  return [title, ...texts].join('\n').split('\n').map(lettersOf).filter(Boolean)
}

/** An editor's marks and a preview's quotes differ; the letters don't. */
function lettersOf(text: string): string {
  const written = text.replaceAll(MARKDOWN_ADDRESS, '').normalize('NFKC')
  return written.replaceAll(/[^\p{L}\p{N}]/gu, '')
}
