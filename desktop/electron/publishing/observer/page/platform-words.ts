import { all, ancestorsOf, readableDocument } from '../../../page/elements.ts'
import { shownTextReader } from '../../../page/page-text.ts'
import { CONCEALED } from '../../../page/visibility.ts'

/** Where platforms show what their users wrote: published texts, cards of older works, an editor's phone. */
const USERS_WORKS = [
  '.post_body, .article-body, [itemprop="articleBody"], .opus-module-content, #read-article-holder',
  '#js_content, .rich_media_content, [data-testid="article"], .note-container, #noteContainer',
  '.article-card, .opus-card, .c-m-c-container, .publish_hover_content',
  '.client_pages_content_v2_components_articleItem, .contents-publish-content_list_item',
  '.src-main-page-ContentManage-Card-index-module-card, .article-content',
  '[class*="video-card"], [class*="note-card"], [class*="work-card"], [class*="content-card"]',
  '[class*="mass-appmsg"], [class*="phone-screen"]',
].join(', ')

const WRITING_FIELDS = '[contenteditable="true"], textarea, input[type="text"], input:not([type])'
/** Shorter words stand in many an article by chance; as a whole line of it they are its own. */
const TELLING_LENGTH = 10
const MAX_PARAGRAPH_DEPTH = 4
const MARKDOWN_ADDRESS = /\]\([^)\n]*\)/gu

/** Reads what the platform says by itself, wherever the page repeats what its users have written. */
export function platformWordsReader(title: string): (element: Element) => string {
  const lines = `\n${writtenLines(title).join('\n')}\n`
  const article = lines.replaceAll('\n', '')
  const read = shownTextReader((element, text) => {
    if (element.matches(`${CONCEALED}, ${USERS_WORKS}`)) return true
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
  return lettersOf([title, ...texts].join('\n'))
    .split('\n')
    .filter(Boolean)
}

/** An editor's marks and a preview's quotes differ; the letters don't. Lines stay apart. */
function lettersOf(text: string): string {
  const written = text.replaceAll(MARKDOWN_ADDRESS, '').normalize('NFKC')
  // Made only here: as a literal it would slow down every look at a page.
  return written.replaceAll(new RegExp(String.raw`[^\p{L}\p{N}\n]`, 'gu'), '')
}
