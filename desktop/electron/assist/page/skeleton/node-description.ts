/*
 * Turns a candidate into the description that leaves the page, and picks out short texts that hold
 * a time. Shown text first passes through disclosableText, which puts a length in place of what
 * the user has entered, and then through cleanShort, which redacts and cuts it. Elements inside an
 * editor also lose their label, link address and quoted attributes.
 */
import { isTextField } from '../../../page/editing.ts'
import { addressIn, all } from '../../../page/elements.ts'
import type { Box } from '../../../page/hit-test.ts'
import { canonicalText } from '../../../page/page-text.ts'
import type { AiAssistNode } from '../../assist-contract.ts'
import { contentOf, isEditable, isFrame, shownText, topBoxOf } from '../marked-nodes.ts'
import { isFileInput, type Candidate } from './candidates.ts'
import { cleanShort, redact } from './redaction.ts'
import { buildSelectorHint, firstAttribute, PLACEHOLDERS } from './selector-hint.ts'
import { DIALOG_SEL, isVisibleIn } from './view.ts'

/**
 * A month and day without a year need a clock time: 3-7 08:15 matches and 3-7 doesn't, while
 * 2025-3-7 does.
 */
export const TIME_STAMP =
  /20\d\d[-年./]\d{1,2}[-月./]\d{1,2}|今天\s*\d{1,2}:\d\d|\b\d{1,2}-\d{1,2}\s+\d{1,2}:\d\d|刚刚/u

const EDITORS = '[contenteditable]:not([contenteditable="false"])'

export function describeNode(candidate: Candidate, id: number, title: string): AiAssistNode {
  const { element, titleDisplay } = candidate
  // Compared with the full shown text, since the disclosable one may be cut down to a length. The
  // title itself is then replaced by a marker.
  const exactTitleMatch = isTitle(shownText(element), title)
  const text = exactTitleMatch
    ? `[匹配目标文章标题 len=${title.length}]`
    : cleanShort(disclosableText(element), 72)
  const role = cleanShort(element.getAttribute('role') ?? '', 32)
  const type = cleanShort(element.getAttribute('type') ?? '', 32)
  const hint = firstAttribute(element, PLACEHOLDERS)?.value ?? (titleDisplay && '请输入文章标题')
  const placeholder = cleanShort(hint ?? '', 64)
  // A link's address and a picture's title belong to what the user has written.
  const isWritten = Boolean(element.parentElement?.closest(EDITORS)) && !element.matches(EDITORS)
  const ariaLabel = isWritten ? '' : cleanShort(labelOf(candidate, text), 64)
  const href = isWritten ? undefined : linkOf(element)
  return {
    id,
    tag: element.localName,
    text,
    rect: rectOf(candidate),
    selectorHint: buildSelectorHint(element, { quotesAttributes: !isWritten }),
    ...(role && { role }),
    ...(type && { type }),
    ...(isEditable(element) && { contentEditable: true }),
    ...(placeholder && { placeholder }),
    ...(ariaLabel && { ariaLabel }),
    ...(href && { href }),
    ...(exactTitleMatch && { exactTitleMatch }),
    ...(element.closest(DIALOG_SEL) && { inDialog: true }),
  }
}

export function findTimestamp(element: HTMLElement): string | undefined {
  // The limit keeps out longer passages that merely mention a date.
  const text = disclosableText(element)
  return text.length <= 40 && TIME_STAMP.test(text) ? cleanShort(text, 36) : undefined
}

/** Some lists run the title and the first sentence together. */
export function isTitle(text: string, title: string): boolean {
  // Only the text is made canonical here, so the title must arrive in that form. An empty title
  // matches nothing, or every empty element would bear it.
  const own = canonicalText(text)
  return title !== '' && (own === title || own.startsWith(`${title}。`))
}

/** Of a field's value and an editor's contents only the length leaves the page. */
function disclosableText(element: HTMLElement): string {
  if (isTextField(element)) return element.value ? `[已填 len=${element.value.length}]` : ''
  if (isEditable(element) || element.closest(EDITORS)) {
    const { length } = shownText(contentOf(element) ?? element)
    return length > 0 ? `[可编辑内容 len=${length}]` : ''
  }
  const fields = `${EDITORS}, textarea`
  if (!element.querySelector(fields)) return shownText(element)
  // Fields are removed from a copy, so the page stays as it is. A copy isn't rendered, and its
  // innerText would include scripts and styles, so these go too.
  const around = element.cloneNode(true) as HTMLElement
  for (const field of all(around, `${fields}, script, style`)) field.remove()
  return shownText(around)
}

function labelOf({ element, fallbackLabel }: Candidate, text: string): string {
  const own = firstAttribute(element, ['aria-label', 'title'])
  if (own) return own.value
  if (isFrame(element) && isEditable(element)) return '富文本正文编辑区'
  // The fallback serves only an element with neither a label nor text.
  return text ? '' : fallbackLabel
}

function linkOf(element: Element): string | undefined {
  if (element.localName !== 'a') return undefined
  const address = addressIn(element, 'href', new URL(element.ownerDocument.URL))
  if (!address || !/^https?:$/u.test(address.protocol)) return undefined
  // Query and fragment are left out, and the path is redacted before the cut, which could split a
  // secret.
  return address.origin + redact(address.pathname).slice(0, 140)
}

function rectOf({ element, titleDisplay }: Candidate): Box {
  // Pages often hide a file input behind a styled parent, whose box then stands in for it.
  const isUnseenInput = isFileInput(element) && !isVisibleIn(element)
  const standIn = titleDisplay ?? (isUnseenInput ? element.parentElement : null)
  const { x, y, width, height } = topBoxOf(standIn ?? element)
  return {
    x: Math.round(x),
    y: Math.round(y),
    width: Math.max(1, Math.round(width)),
    height: Math.max(1, Math.round(height)),
  }
}
