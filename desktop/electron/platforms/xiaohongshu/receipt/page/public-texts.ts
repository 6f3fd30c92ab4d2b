import { isWellFormedText } from '#bridge/shapes.ts'
import { all } from '../../../../page/elements.ts'
import { TRAILING_PUNCTUATION } from '../../../kit/content-topics.ts'
import { comparableText } from '../../shared/note-identity.ts'
import { shown } from '../../shared/page/shown.ts'
import { must } from '../../shared/refused.ts'
import { splitTopics } from '../../shared/topic-tokens.ts'
import { SHOWN } from './note-manager.ts'

const MAX_FIELD_ELEMENTS = 2048
const TEXT_ELEMENTS = 'span,div,p,br,a,b,strong,i,em'

/** What a reader sees in a field that holds nothing but visible text. */
export function fieldText(
  field: HTMLElement,
  maxLength: number,
  { mayBeEmpty = false } = {},
): string {
  const text = field.innerText
  const parts = all(field, '*')
  const isPlain = (part: HTMLElement) =>
    part.matches(TEXT_ELEMENTS) && !part.isContentEditable && shown(part, { ...SHOWN, box: false })
  must(shown(field, { ...SHOWN, box: !mayBeEmpty || text.trim() !== '' }), 'field-structure')
  must(parts.length <= MAX_FIELD_ELEMENTS && parts.every(isPlain), 'field-structure')
  must(isWellFormedText(text, maxLength), 'field-structure')
  return comparableText(text)
}

/** The page writes a note's topics into its caption. Only the words around them are compared. */
export function captionBody(caption: string): string {
  return splitTopics(comparableText(caption), TRAILING_PUNCTUATION).caption
}
