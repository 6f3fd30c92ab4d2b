/** The forms in which texts of a page are compared. They differ on purpose: each site needs its own. */

/** Without any white space. */
export function compact(text: string | null | undefined): string {
  return (text ?? '').replace(/\s/gu, '')
}

/** The compact text of a node and all that lies in it, shown or not. */
export function textOf(node: Node | null | undefined): string {
  return compact(node?.textContent)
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
