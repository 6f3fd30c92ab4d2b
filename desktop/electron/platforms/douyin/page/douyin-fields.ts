import {
  EDITABLE,
  editorOf,
  fieldText,
  isTextField,
  selectContents,
  type Editor,
  type FieldCandidates,
} from '../../../page/editing.ts'
import { attributeText, canonicalText } from '../../../page/page-text.ts'
import type { Refusal } from '../../kit/common-commands.ts'
import type { FieldsState, OfKind, TargetAnswer, WorkFields } from '../douyin-commands.ts'
import { actionTarget, classWith, find, MODAL, SIDE_SHEET, writeInput } from './douyin-search.ts'

const TEXT_INPUTS =
  'input:not([type="hidden"],[type="file"],[type="checkbox"],[type="radio"]),textarea'
const HINTS = ['placeholder', 'data-placeholder', 'aria-label']
const NO_TITLE = /搜索|手机|验证码|密码|账号|邮箱|付费场景|商品标题/u
const NO_CAPTION = /搜索|评论|回复|标题|手机|验证码/u
const CAPTION = /作品描述|作品简介|添加描述|正文|话题|zone-container|editor-kit/iu

/** All candidates: more than one of a kind makes the page ambiguous. */
export function findFields(): FieldCandidates {
  const titles = titleFields()
  return { titles, bodies: bodyFields(titles) }
}

export function findForm(candidates = findFields()): Editor | undefined {
  return editorOf(candidates)
}

/** In the form for comparing. */
export function valueOf(field: HTMLElement): string {
  return canonicalText(fieldText(field))
}

export function isWritable(field: HTMLElement): boolean {
  const { disabled, readOnly } = field as Partial<HTMLInputElement>
  return !disabled && !readOnly
}

export function readFields({ title, caption }: Partial<WorkFields>): FieldsState | Refusal {
  const form = findForm()
  if (!form) return { ready: false }
  const { activeElement } = document
  return {
    ready: true,
    titleEmpty: !valueOf(form.title),
    captionEmpty: !valueOf(form.body),
    titleFocused: activeElement === form.title,
    captionFocused: form.body.contains(activeElement),
    titleMatches: title !== undefined && valueOf(form.title) === canonicalText(title),
    captionMatches: caption !== undefined && valueOf(form.body) === canonicalText(caption),
  }
}

export function fieldTarget(field: keyof Editor, action: string): TargetAnswer {
  const form = findForm()
  return form ? actionTarget(form[field], action) : { ready: false }
}

/** For a form that native typing has left empty. */
export function fillFields(input: WorkFields & OfKind): { filled: boolean; reason?: string } {
  const form = findForm()
  if (!form) return { filled: false, reason: 'form-not-ready' }
  if (valueOf(form.title) || valueOf(form.body)) return { filled: false, reason: 'not-empty' }
  const [title, caption] = [input.title.trim(), input.caption.trim()]
  if (!title || (!caption && input.mediaKind !== 'video')) {
    return { filled: false, reason: 'invalid-input' }
  }
  writeInput(form.title, title)
  if (caption) (isTextField(form.body) ? writeInput : writeEditable)(form.body, caption)
  const hasTitle = valueOf(form.title) === canonicalText(title)
  return { filled: hasTitle && valueOf(form.body) === canonicalText(caption) }
}

function titleFields(): HTMLElement[] {
  const outside = `${SIDE_SHEET},${MODAL},${classWith('payVideoContainer')}`
  return find(TEXT_INPUTS, { outside }).filter(
    (field) =>
      isWritable(field) &&
      !NO_TITLE.test(attributeText(field, ['placeholder', 'aria-label', 'name', 'id'])) &&
      attributeText(field, [...HINTS, 'class']).includes('标题'),
  )
}

function bodyFields(titles: readonly HTMLElement[]): HTMLElement[] {
  const fields = find(`${EDITABLE},textarea`, { outside: `${SIDE_SHEET},${MODAL}` }).filter(
    (field) =>
      !titles.includes(field) &&
      isWritable(field) &&
      !field.parentElement?.closest(EDITABLE) &&
      !NO_CAPTION.test(attributeText(field, HINTS)),
  )
  const named = fields.filter((field) => CAPTION.test(attributeText(field, [...HINTS, 'class'])))
  return named.length === 1 ? named : fields
}

function writeEditable(field: HTMLElement, text: string): void {
  selectContents(field)
  const isTaken =
    document.execCommand('insertText', false, text) && valueOf(field) === canonicalText(text)
  // Slate would show such markup and publish its own, empty model.
  if (!isTaken && field.dataset.slateEditor !== 'true') {
    const lines = text.split('\n').flatMap((line) => [document.createElement('br'), line])
    field.replaceChildren(...lines.slice(1).filter(Boolean))
  }
  field.dispatchEvent(
    new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }),
  )
  field.dispatchEvent(new Event('change', { bubbles: true }))
}
