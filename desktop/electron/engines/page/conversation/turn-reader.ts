import { all } from '../../../page/elements.ts'
import { distinctLinks } from '../../answers/distinct-links.ts'
import { NAME_COLUMN, type AnswerRow } from '../../page-contract.ts'
import { allShown, CONTROLS, inertDocument } from '../chat-page.ts'
import { REASONING, SUGGESTED_QUESTIONS, type Conversation } from './conversation.ts'
import { linksIn } from './links.ts'

/** Icons name themselves in titles that nobody sees, though no style hides them. */
const ICON_NAMES = 'svg title,svg desc'
const NO_ANSWER = `${CONTROLS},script,style,textarea,${ICON_NAMES},[aria-hidden="true"],${REASONING},${SUGGESTED_QUESTIONS}`
const REPLY_BLOCK = '[data-testid="message_text_content"]'
const BLOCKS = /^(?:P|DIV|SECTION|H[1-6]|LI|BLOCKQUOTE|TR|UL|OL)$/u
const MAX_HINTS = 1000

export function readTurn(conversation: Conversation, turn: HTMLElement): AnswerRow {
  const parts = partsOf(turn)
  const unwanted = [NO_ANSWER, conversation.dialect.besideAnswer].filter(Boolean).join()
  const copy = inertDocument().createElement('div')
  for (const part of parts) appendCleaned(copy, part, unwanted)
  const answer = wholeText(copy)
  for (const code of all(copy, 'pre,code')) code.replaceWith(copy.ownerDocument.createElement('br'))
  return {
    answer,
    citations: distinctLinks(
      parts.flatMap((part) => linksIn(conversation, part, { answerOnly: true })),
    ),
    competitorText: wholeText(copy),
    competitorHints: nameHints(copy),
  }
}

/** A turn may give its reply in several blocks, with cards and searches between them. */
function partsOf(turn: HTMLElement): HTMLElement[] {
  const hasBlocks =
    turn.matches('[data-testid="receive_message"]:not([data-message-role="user"])') &&
    turn.querySelector(REPLY_BLOCK)
  return hasBlocks
    ? allShown(turn, REPLY_BLOCK).filter((block) => !block.closest(REASONING))
    : [turn]
}

function appendCleaned(container: HTMLElement, part: HTMLElement, unwanted: string): void {
  const copy = container.ownerDocument.importNode(part, true)
  const copies = all(copy, '*')
  // Only the page's own elements have styles.
  for (const [index, original] of all(part, '*').entries()) {
    const { display, visibility, opacity } = getComputedStyle(original)
    const isHidden =
      original.hasAttribute('hidden') ||
      display === 'none' ||
      visibility === 'hidden' ||
      opacity === '0'
    if (isHidden) copies[index]?.remove()
  }
  for (const element of all(copy, unwanted)) element.remove()
  container.append(copy)
}

function wholeText(container: Element): string {
  return plainText(container)
    .replace(/\n{3,}/gu, '\n\n')
    .trim()
}

function plainText(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) {
    const text = node.textContent ?? ''
    const isIndentation = text.includes('\n') && !text.trim()
    return isIndentation ? '' : text
  }
  if (node.nodeType !== Node.ELEMENT_NODE) return ''
  if (node.nodeName === 'BR') return '\n'
  if (node.nodeName === 'PRE') return `\n${node.textContent}\n`
  const text = [...node.childNodes].map(plainText).join('')
  if (!text.trim()) return ''
  if (BLOCKS.test(node.nodeName)) return `\n${text}\n`
  return isCell(node) ? `${text}\t` : text
}

function nameHints(answer: Element): string[] {
  const emphasised = all(answer, 'h1,h2,h3,h4,h5,h6,li,strong,b').filter(
    (element) => !element.closest('table'),
  )
  const cells = all(answer, 'tr').flatMap((row) => findNameCell(row) ?? [])
  return [...emphasised, ...cells].slice(0, MAX_HINTS).map((element) => plainText(element).trim())
}

function findNameCell(row: Element): Element | undefined {
  const cells = [...row.children].filter(isCell)
  const headings = [...(row.closest('table')?.querySelector('tr')?.children ?? [])]
  const column = headings.findIndex((heading) => NAME_COLUMN.test(plainText(heading).trim()))
  if (column >= 0) return cells[column]
  const isNumbered = /^\d+$/u.test(cells[0]?.textContent?.trim() ?? '')
  return cells[isNumbered ? 1 : 0]
}

function isCell({ nodeName }: Node): boolean {
  return nodeName === 'TD' || nodeName === 'TH'
}
