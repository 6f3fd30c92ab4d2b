/** The forms in which texts of a page are compared. They differ on purpose: each site needs its own. */

/** Without any white space. */
export function compact(text: string | null | undefined): string {
  return (text ?? '').replace(/\s/gu, '')
}

/**
 * What a page says in an element: nothing that is hidden in it, no style or script, no icon's title.
 * `textContent` has all of these. Use it only for what is in an element whether it shows or not.
 */
export function shownText(element: Element | null | undefined): string {
  return (
    (element as Partial<HTMLElement> | null | undefined)?.innerText ?? element?.textContent ?? ''
  )
}

/** The compact shown text of an element. */
export function textOf(element: Element | null | undefined): string {
  return compact(shownText(element))
}

/** Without white space, and without the zero-width characters that editors leave behind. */
export function withoutBlanks(text: string | null | undefined): string {
  return (text ?? '').replace(/[\s\u200B-\u200D\uFEFF]/gu, '')
}

/** Composed and without blanks: the form in which the host holds a prepared article's text. */
export function canonicalText(text: string | null | undefined): string {
  return withoutBlanks(text?.normalize('NFC'))
}

/** The values of some attributes in one text, for a search through all of them. */
export function attributeText(element: Element, names: readonly string[]): string {
  return names.map((name) => element.getAttribute(name) ?? '').join(' ')
}
