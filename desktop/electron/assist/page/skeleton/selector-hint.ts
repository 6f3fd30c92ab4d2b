/*
 * Builds a short selector for an element, from one telling attribute if possible and otherwise
 * from a path of tags and classes. Attribute values and class names that redaction would alter are
 * not used. The attribute lookup also serves the node description.
 */
import { ancestorsOf } from '../../../page/elements.ts'
import { redact } from './redaction.ts'

export const PLACEHOLDERS = ['placeholder', 'aria-placeholder', 'data-placeholder']

const STATE_CLASSES = /^(?:active|hover|focus|selected|open|disabled|hidden|show)$/iu
/**
 * Without quotes, backslashes and line breaks a value can stand between quotes unescaped.
 */
const QUOTABLE = /^[^\r\n"\\]{1,24}$/u

/** A short selector that may outlive the page's next release. */
export function buildSelectorHint(
  element: Element,
  { quotesAttributes }: { quotesAttributes: boolean },
): string {
  // Attributes of written content could repeat the user's words, so the caller can rule them out
  // and get the path.
  const qualifier = quotesAttributes ? findQualifier(element) : undefined
  if (qualifier) return element.localName + qualifier
  // Reversed to run from the outermost to the element, as in div.list > div.row > span.title.
  const path = [element, ...ancestorsOf(element, 2)].toReversed()
  const steps = path.map((step) => [step.localName, ...stableClasses(step)].join('.'))
  return steps.join(' > ').slice(0, 280)
}

/** The first of these attributes that isn't empty. */
export function firstAttribute(
  element: Element,
  names: readonly string[],
): { name: string; value: string } | undefined {
  return names
    .map((name) => ({ name, value: element.getAttribute(name)?.trim() ?? '' }))
    .find(({ value }) => value !== '')
}

function findQualifier(element: Element): string | undefined {
  const testId = harmlessAttribute(element, ['data-testid', 'data-e2e'], /^[\w:-]{1,64}$/u)
  if (testId) return `[${testId.name}="${testId.value}"]`
  // A long run of digits is a number that the page has handed out.
  const id = harmlessAttribute(element, ['id'], /^(?!.*\d{5})[a-zA-Z][\w-]{0,48}$/u)
  if (id) return `#${id.value}`
  const placeholder = harmlessAttribute(element, PLACEHOLDERS, QUOTABLE)
  // A partial match, since only the first 12 characters are quoted.
  if (placeholder) return `[${placeholder.name}*="${placeholder.value.slice(0, 12)}"]`
  const label = harmlessAttribute(element, ['aria-label'], QUOTABLE)
  return label && `[aria-label="${label.value}"]`
}

function harmlessAttribute(element: Element, names: readonly string[], form: RegExp) {
  // Only the first filled attribute is tested. If it fails, the next name isn't tried.
  const found = firstAttribute(element, names)
  return found && form.test(found.value) && !holdsSecret(found.value) ? found : undefined
}

function stableClasses(element: Element): string[] {
  // Secrets are sought before characters are stripped, because a mail address without its at sign
  // would no longer be recognised.
  return [...element.classList]
    .filter((name) => !holdsSecret(name))
    .map((name) => name.replace(/[^\w-]/gu, ''))
    .filter((name) => name && name.length <= 48 && !STATE_CLASSES.test(name))
    .slice(0, 2)
}

function holdsSecret(text: string): boolean {
  return redact(text) !== text
}
