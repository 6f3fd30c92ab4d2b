import { all, readableDocument } from '../../../page/elements.ts'
import { attributeText, compact, shownText, shownTextReader } from '../../../page/page-text.ts'
import {
  allVisible,
  CONCEALED,
  HOST_NOTICES,
  isVisible,
  type VisibilityRule,
} from '../../../page/visibility.ts'
import type { RuntimeStateInput } from '../observer-contract.ts'
import { platformWordsReader } from './platform-words.ts'

const MAX_MESSAGE_LENGTH = 240
/** No rule asks for longer texts, and no title is longer. */
const MAX_READ_LENGTH = 1000
const READABLE = 'a, h1, h2, h3, p, div, span, section, [role="dialog"], [role="alert"]'
const ARTICLE_HOLDERS = '[contenteditable="true"], article, [role="textbox"], textarea'

export const EDITORS = '[contenteditable="true"], textarea'

/** Search boxes and the platform's assistant stand on every page, the lists too. */
const ASSISTANTS = '[class*="aiHelper"], [class*="floatInputWrap"], [class*="sceneWrap"]'
const FIELD_HINTS = ['placeholder', 'aria-placeholder', 'data-placeholder', 'aria-label']
const ASSISTANT_HINT = /搜索|关键词|关键字|链接|最新热点|查热点|创作搭子|作品数据|数据分析/u

export const VISIBLE: VisibilityRule = { outside: `${CONCEALED}, ${HOST_NOTICES}`, opacity: true }

const OTHERS_PLACES = `${CONCEALED}, ${HOST_NOTICES}, ${ARTICLE_HOLDERS}, .ProseMirror`

/** An article may say anything, a challenge's instructions too: only the platform's words count. */
export const PLATFORMS_OWN: VisibilityRule = { outside: OTHERS_PLACES, opacity: true }

/** The page as one call finds it, and what the host asked about it. All texts are compact. */
export interface ObservedPage {
  address: URL
  /** The path, on the platform's creator host only. */
  path: string | undefined
  title: string
  /** Not finite when the host gave no time. */
  now: number
  /** The article went out no earlier. Not finite when nobody knows. */
  since: number
  /** The list may be scrolled to the article. */
  scrolls: boolean
  nonce: string
  /** Whether the platform itself says this, in an element of not too many characters. */
  says: (isMeant: (text: string) => boolean, maxLength?: number) => boolean
  /** What the platform itself says in an element. */
  wordsIn: (element: Element) => string
  /** The innermost elements that carry the whole title. */
  titleNodes: HTMLElement[]
}

export function observePage(input: RuntimeStateInput, creatorHost?: string): ObservedPage {
  const address = new URL(document.URL)
  const title = compact(input.title)
  const textIn = shownTextReader((element) => element.matches(CONCEALED), MAX_READ_LENGTH)
  const texts = childrenOf(document)
    .flatMap(platformsElements)
    // The quicker question first. It denies what a closed `details` holds, though that has a box.
    .filter((element) => element.checkVisibility() || isVisible(element))
    .map((element) => ({ element, text: textIn(element) }))
    .filter(({ text }) => text !== '' && text.length <= MAX_READ_LENGTH)
  // A long page has thousands of texts, of which hardly one is ever in question.
  const isReadable = (element: Element) => isVisible(element, PLATFORMS_OWN)
  let platformWords: ((element: Element) => string) | undefined
  const wordsIn = (element: Element) =>
    (platformWords ??= platformWordsReader(input.title ?? ''))(element)
  return {
    address,
    path: address.origin === `https://${creatorHost}` ? address.pathname : undefined,
    title,
    now: input.now ?? Number.NaN,
    since: input.since ?? Number.NaN,
    scrolls: input.scrolls === true,
    nonce: input.nonce ?? '',
    says: (isMeant, maxLength = MAX_MESSAGE_LENGTH) =>
      texts.some(
        ({ element, text }) =>
          text.length <= maxLength &&
          isMeant(text) &&
          isReadable(element) &&
          isMeant(wordsIn(element)),
      ),
    wordsIn,
    titleNodes: texts
      .filter(({ element, text }) => text === title && isInnermostText(element, title))
      .map(({ element }) => element)
      .filter(isReadable),
  }
}

/**
 * The readable elements that lie neither in others' places nor around an article. The article itself,
 * which may have some hundred thousand characters, is never listed or read.
 */
function platformsElements(root: HTMLElement): HTMLElement[] {
  if (root.matches(OTHERS_PLACES)) return []
  const own = root.matches(READABLE) && !root.querySelector(ARTICLE_HOLDERS) ? [root] : []
  const inner = root.querySelector(OTHERS_PLACES)
    ? childrenOf(root).flatMap(platformsElements)
    : all(root, READABLE)
  return [...own, ...inner]
}

/** Without `children`, for which a form gives its field of that name. */
function childrenOf(parent: ParentNode): HTMLElement[] {
  const children: HTMLElement[] = []
  for (let child = parent.firstElementChild; child; child = child.nextElementSibling) {
    children.push(child as HTMLElement)
  }
  return children
}

/** Whether no child of an element that carries the text carries it too. */
export function isInnermostText(element: Element, text: string): boolean {
  return ![...element.children].some((child) => shownText(child) === text)
}

/** Whether the page is one of the creator host's, with or without a final slash. */
export function isAt(page: ObservedPage, path: string): boolean {
  return page.path === path || page.path === `${path}/`
}

/** An article has a field for its title and one for its text. A chat, which any page may have, has one. */
export function showsEditor(rule: VisibilityRule, root: Document = document): boolean {
  const fields = allVisible(root, `${EDITORS}, input[placeholder*="标题"], iframe`, rule)
  return fields.filter(takesArticle).length > 1
}

function takesArticle(field: HTMLElement): boolean {
  if (field.matches('iframe')) {
    return readableDocument(field)?.body.isContentEditable === true
  }
  return !field.closest(ASSISTANTS) && !ASSISTANT_HINT.test(attributeText(field, FIELD_HINTS))
}

/** The platform's own visible elements of a kind whose text is exactly one of the labels. */
export function labelled(selector: string, labels: readonly string[]): HTMLElement[] {
  return allVisible(document, selector, PLATFORMS_OWN).filter((element) =>
    labels.includes(shownText(element)),
  )
}
