/*
 * Reads the title of a cover card and refuses the card when its structure differs from the one
 * expected. readLines serves both the painted title and the hidden copy, with visibility and
 * generated content checked only for the first. The copy has to agree with the title before
 * accountFor is told that both are read. The result carries the joined title, with the other cover
 * texts left empty.
 */
import { isWellFormedText } from '#bridge/shapes.ts'
import { all } from '../../../../../page/elements.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { shown } from '../../../shared/page/shown.ts'
import { must } from '../../../shared/refused.ts'
import { XHS_LAYOUT_LIMITS, type CoverCard } from '../../layout-contract.ts'
import { unique, uniqueChild } from '../layout-elements.ts'
import {
  accountFor,
  mustHaveNoGeneratedContent,
  mustHaveNoStrayText,
  paintsNothing,
  plainText,
  type Totals,
} from './painted-content.ts'

const BAD_TITLE = 'cover-title'
const MAX_LINES = 20

/** A cover that paints anything but its title is not read at all. */
export function readCoverCard(
  card: Element,
  pageNumber: Element,
  totals: Totals,
): CoverCard<never> {
  const container = uniqueChild(card, '.cover-container')
  must(container, 'cover-ambiguous')
  must(shown(container), 'card-hidden')
  const title = unique(container, '[data-dom-type="title"].title-wrap')
  must(title && shown(title) && !title.matches('._fake'), BAD_TITLE)
  const lines = readLines(title, { isPainted: true })

  // The platform measures where to break the title in a hidden copy.
  const [copy, secondCopy] = all(container, '.title-wrap._fake')
  must(!secondCopy, BAD_TITLE)
  if (copy) {
    must(copy.parentElement === title.parentElement && paintsNothing(copy), BAD_TITLE)
    const measured = readLines(copy, { isPainted: false })
    // With the lines 甲乙 and 丙, a copy holding just 丙 passes as one of them, and a copy of 甲 and 乙
    // passes as the beginning of 甲乙丙. A copy of 乙 and 丙 is neither and refuses.
    const isOneOfLines = measured.length === 1 && lines.includes(measured.join(''))
    must(isOneOfLines || lines.join('').startsWith(measured.join('')), BAD_TITLE)
  }
  accountFor(card, { context: 'cover', read: [pageNumber, title, copy], totals })
  return {
    index: 0,
    kind: 'cover',
    title: lines.join(''),
    author: '',
    summary: '',
    decorations: [],
  }
}

function readLines(title: Element, { isPainted }: { isPainted: boolean }): string[] {
  function partsOf(holder: Element, selector: string): Element[] {
    mustHaveNoStrayText(holder)
    if (isPainted) mustHaveNoGeneratedContent(holder)
    const parts = [...holder.children]
    const isInOrder = (part: Element) => part.matches(selector) && (!isPainted || shown(part))
    // A holder without children refuses too, so each row has at least one span.
    must(parts.length > 0 && parts.every(isInOrder), BAD_TITLE)
    return parts
  }

  const rows = partsOf(title, '.title-line')
  must(rows.length <= MAX_LINES, BAD_TITLE)
  const lines = rows.map((row) => partsOf(row, 'span').map(plainText).join(''))
  const text = lines.join('')
  // Limit and blankness are judged on the joined text, so a single blank row can pass but a wholly
  // blank title cannot.
  must(isWellFormedText(text, XHS_LAYOUT_LIMITS.title) && canonicalText(text) !== '', BAD_TITLE)
  return lines
}
