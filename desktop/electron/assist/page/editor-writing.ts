/** Writes into fields of an unknown editor. Every text comes from the task. */
import {
  dispatchPaste,
  isTextField,
  parseInert,
  selectContents,
  setFieldText,
  type Editor,
} from '../../page/editing.ts'
import { unwrapLeftovers } from '../../page/leftover-blocks.ts'
import { canonicalText } from '../../page/page-text.ts'
import { shownText } from './marked-nodes.ts'

/** These keep a model of their own, which a direct rewrite of their markup breaks. */
const SLATE = '[data-slate-editor]'
const MODELLED = `${SLATE}, .ProseMirror, .DraftEditor-root, [data-lexical-editor]`

export interface DraftContent {
  title?: string
  html?: string
  text?: string
  markdown?: string
  caption?: string
}

/** Whether the editor has taken it, only a check tells. */
export function fillEditor({ title, body }: Editor, content: DraftContent): void {
  const { html, text, markdown, caption } = content
  const plain = text ?? markdown ?? caption ?? ''
  revealTitle(title)
  setInputValue(title, content.title ?? '')

  const isPlainOnly = !html && (markdown ?? caption) !== undefined
  if (isTextField(body) || body.localName === 'pre') setInputValue(body, markdown ?? plain)
  else if (isPlainOnly || body.closest(SLATE)) setInputValue(body, plain)
  else fillRichBody(body, html, (html && parseInert(html).textContent) || plain)
}

export async function clearEditor({ title, body }: Editor): Promise<void> {
  await clearField(title)
  await clearField(body)
}

/** Some Markdown editors show the title field only once its display was clicked. */
function revealTitle(title: HTMLElement): void {
  if (!isTextField(title) || title.getBoundingClientRect().width >= 4) return
  title.parentElement?.querySelector<HTMLElement>('[class*="title-display" i]')?.click()
}

function setInputValue(field: HTMLElement, value: string): void {
  if (isTextField(field)) return setFieldText(field, value)
  const isSlate = field.closest(SLATE) !== null
  const typing = { bubbles: true, inputType: 'insertText', data: value }
  selectContents(field)
  if ((isSlate || field.localName === 'pre') && paste(field, value)) return
  if (isSlate) {
    // What it doesn't take here is left to native typing: an editing command would show a text that
    // its model lacks, and pass the check.
    field.dispatchEvent(new InputEvent('beforeinput', { ...typing, cancelable: true }))
    return
  }
  if (field.ownerDocument.execCommand('insertText', false, value)) return
  field.textContent = value
  field.dispatchEvent(new InputEvent('input', typing))
}

/** From the way that most editors notice to the one that fewest do. */
function fillRichBody(body: HTMLElement, html: string | undefined, plain: string): void {
  const holds = () => canonicalText(shownText(body)) === canonicalText(plain)
  selectContents(body)
  if (paste(body, plain, html) && holds()) return
  selectContents(body)
  const command = html ? 'insertHTML' : 'insertText'
  if (body.ownerDocument.execCommand(command, false, html || plain) && holds()) return
  if (html) body.innerHTML = html
  else body.textContent = plain
  announce(body, 'input')
  announce(body, 'change')
}

async function clearField(field: HTMLElement): Promise<void> {
  if (isTextField(field)) return setFieldText(field, '')
  if (field.localName !== 'pre') {
    selectContents(field)
    field.ownerDocument.execCommand('delete')
    if (!shownText(field)) return unwrapLeftovers(field)
    if (field.closest(MODELLED)) return
  }
  field.replaceChildren()
  announce(field, 'input')
}

function paste(field: HTMLElement, plain: string, html?: string): boolean {
  const clipboard = new DataTransfer()
  clipboard.setData('text/plain', plain)
  if (html) clipboard.setData('text/html', html)
  return dispatchPaste(field, clipboard)
}

function announce(field: HTMLElement, type: string): void {
  field.dispatchEvent(new Event(type, { bubbles: true }))
}
