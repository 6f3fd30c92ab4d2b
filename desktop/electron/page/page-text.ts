/** The forms in which texts of a page are compared. They differ on purpose: each site needs its own. */
import { isFolded } from './visibility.ts'

/** Without any white space. */
export function compact(text: string | null | undefined): string {
  return (text ?? '').replace(/\s/gu, '')
}

/** Drawings have titles, and media and fields have texts for browsers that don't know them. */
const WORDLESS = 'svg, canvas, audio, video, object, iframe, textarea'

/**
 * Icon fonts draw an icon for a sign of their own, which is no word. In ranges: a page makes its function
 * anew at every command, and looks up all signs of a category like `\p{Co}` each time.
 */
const ICONS = /[\uE000-\uF8FF\u{F0000}-\u{FFFFD}\u{100000}-\u{10FFFD}]/gu
const BLANKS_AND_ICONS = /[\s\uE000-\uF8FF\u{F0000}-\u{FFFFD}\u{100000}-\u{10FFFD}]/gu

const PLAINLY = { opacityProperty: true, visibilityProperty: true }

const MAX_WALKED_LENGTH = 2000

/**
 * What a page says in an element, compact: nothing that is hidden or transparent in it, no style or
 * script, no icon. Whether the element itself shows is another question. Use `textContent` only where
 * what is hidden counts too.
 */
export function shownText(element: Element | null | undefined): string {
  if (!element) return ''
  // The browser reads a whole article ten times as fast, but with what is transparent in it.
  return element.textContent.length > MAX_WALKED_LENGTH && 'innerText' in element
    ? withoutIcons(compact((element as HTMLElement).innerText))
    : shownTextReader()(element)
}

/**
 * Reads many elements of a page, and looks at each node only once. `isLeftOut` may drop more. A text of
 * more than `enough` characters is cut somewhere behind them.
 */
export function shownTextReader(
  isLeftOut: (element: Element, text: string) => boolean = () => false,
  enough = Infinity,
): (element: Element) => string {
  const known = new Map<Element, string>()
  const read = (element: Element, isLegible?: true): string => {
    const before = known.get(element)
    if (before !== undefined) return before
    const text = readAnew(element, isLegible)
    const own = text && isLeftOut(element, text) ? '' : text
    known.set(element, own)
    return own
  }
  const readAnew = (element: Element, isLegible?: boolean): string => {
    let text = ''
    for (let child = element.firstChild; child; child = child.nextSibling) {
      if (text.length > enough) break
      // A frame has classes of its own, so that no node in it is an instance of ours.
      if (child.nodeType === Node.ELEMENT_NODE) {
        text += readInside(child as Element)
      } else if (child.nodeType === Node.TEXT_NODE) {
        const words = (child as Text).data.replace(BLANKS_AND_ICONS, '')
        if (words && (isLegible ??= showsWords(element))) text += words
      }
    }
    return text
  }
  const readInside = (element: Element): string => {
    if (!element.firstChild || element.matches(WORDLESS)) return ''
    // Nearly all elements answer this one question, which costs less than their styles.
    if (element.checkVisibility(PLAINLY)) return isFolded(element) ? '' : read(element, true)
    const { display, opacity } = getComputedStyle(element)
    return display === 'none' || opacity === '0' ? '' : read(element)
  }
  return (element) => read(element)
}

/** An element outside any page has no styles, and hides nothing. */
function showsWords(element: Element): boolean {
  return getComputedStyle(element).visibility !== 'hidden'
}

export function withoutIcons(text: string): string {
  return text.replace(ICONS, '')
}

/** Without white space, and without the zero-width characters that editors leave behind. */
export function withoutBlanks(text: string | null | undefined): string {
  return (text ?? '').replace(/[\s\u200B-\u200D\uFEFF]/gu, '')
}

/** Composed and without blanks: the form in which the host holds a prepared article's text. */
export function canonicalText(text: string | null | undefined): string {
  return withoutBlanks(text?.normalize('NFC'))
}

/** Whether a page says some words more often than the article in it does by itself. */
export function saysMoreThan(article: string, said: string, words: RegExp): boolean {
  const count = (text: string) => text.match(words)?.length ?? 0
  return count(said) > count(article)
}

/** The values of some attributes in one text, for a search through all of them. */
export function attributeText(element: Element, names: readonly string[]): string {
  return names.map((name) => element.getAttribute(name) ?? '').join(' ')
}
