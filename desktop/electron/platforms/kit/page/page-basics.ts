/** What the page code of most platforms builds on. */
import { canonicalText, shownText } from '../../../page/page-text.ts'
import type { Refusal } from '../common-commands.ts'

/** The usual rule of visibility: what is fully transparent is hidden too. */
export const SHOWN = { opacity: true }

/** What an element says, in the form for comparing. */
export function wordsOf(element: Element | null | undefined): string {
  return canonicalText(shownText(element))
}

/** The same with all that is hidden in it, for the few rules that count that too. */
export function allWordsOf(element: Element | null | undefined): string {
  return canonicalText(element?.textContent)
}

export function refusal(reason: string): Required<Refusal> {
  return { ready: false, reason }
}

/** State that outlives a command. The platform's scripts can't see it, and it ends with the document. */
export function documentMarks<Marks>(): Partial<Marks> {
  return document as Document & Partial<Marks>
}
