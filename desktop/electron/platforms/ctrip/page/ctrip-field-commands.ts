/** The commands with which the host fills the date and the place, each at most once. */
import { only } from '../../../page/elements.ts'
import { isVisible } from '../../../page/visibility.ts'
import { clickTarget } from '../../kit/page/controls.ts'
import type { ArticleField, CtripCommands, FieldsState } from '../ctrip-commands.ts'
import { findEditor, SHOWN } from './ctrip-editors.ts'
import { findFactsReview, readFacts } from './ctrip-facts.ts'
import { findDateField, isResultFor, placeOf, pressMouse, readPlace } from './ctrip-form.ts'
import { showGuidance } from './ctrip-guidance.ts'

interface Request {
  field: ArticleField
}

export function fieldTarget({ field }: Request): CtripCommands['field-target']['answer'] {
  const fields = findEditor() && findFactsReview()?.fields
  const input = inputOf(field)
  if (!fields || !input || input.disabled || input.readOnly || !isVisible(input, SHOWN)) {
    return { ready: false }
  }
  const isTaken =
    field === 'date'
      ? fields.dateAttempted
      : fields.searchAttempted || readPlace().selected !== '' || input.value !== ''
  if (isTaken) return { ready: false }
  const target = clickTarget(input, 'fill-field', field)
  if (target && field === 'date') fields.dateAutomation = true
  return target ?? { ready: false, reason: 'obscured' }
}

export function readFieldInput({ field }: Request): { focused: boolean; value: string } {
  const input = inputOf(field)
  return { focused: input === document.activeElement, value: input?.value ?? '' }
}

export function noteFieldFilled({ field }: Request): { ok: boolean } {
  const review = findFactsReview()
  if (!review) return { ok: false }
  if (field === 'place') {
    review.fields.searchAttempted = true
    return { ok: true }
  }
  const ok = findDateField()?.value === (review.expected.publicationDate ?? '')
  if (ok) review.fields.dateAttempted = true
  return { ok }
}

export function releaseField({ field }: Request): { ok: true } {
  const fields = findFactsReview()?.fields
  if (fields && field === 'date') {
    fields.dateAutomation = false
    fields.manualDateTouched = false
  }
  return { ok: true }
}

/** With `write` it picks the one search result that is the article's place. The rest is a person's. */
export function completeFields({ write }: { write?: boolean }): FieldsState {
  const review = findFactsReview()
  const wanted = review?.expected.publicationLocation
  const { results, selected, searchInput } = readPlace()
  const matching = wanted ? results.filter((result) => isResultFor(wanted, result)) : []
  const result = only(matching)
  if (write && review && result && !selected && !review.fields.selected) {
    review.fields.selected = placeOf(result)
    pressMouse(result)
  }
  const facts = readFacts()
  if (review) showGuidance(review.expected, facts, matching.length)
  return {
    ...facts,
    ready: facts.factsVerified,
    dateAttempted: review?.fields.dateAttempted === true,
    searchAttempted: review?.fields.searchAttempted === true,
    searchReady: searchInput !== undefined,
    matchCount: Math.min(matching.length, 2),
    selectionCount: readPlace().selectionCount,
  }
}

function inputOf(field: ArticleField): HTMLInputElement | undefined {
  return field === 'date' ? findDateField() : readPlace().searchInput
}
