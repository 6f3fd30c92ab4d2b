import {
  EDITABLE,
  editorOf,
  fieldText,
  isTextField,
  type Editor,
  type FieldCandidates,
} from '../../../page/editing.ts'
import { attributeText, canonicalText } from '../../../page/page-text.ts'
import type { EditorInspection } from '../../kit/common-commands.ts'
import type { Field } from '../toutiao-commands.ts'
import { atomsOf, bodyText } from './toutiao-body.ts'
import { allShown } from './toutiao-controls.ts'

const MIN_BODY = { width: 260, height: 20 }

export function inspectEditor(): EditorInspection {
  const { titles, bodies } = findCandidates()
  const editor = findEditor()
  return {
    ready: editor !== undefined,
    ambiguous: titles.length > 1 || bodies.length > 1,
    empty: editor !== undefined && isEmptyDraft(editor),
  }
}

export function findEditor(): Editor | undefined {
  return editorOf(findCandidates())
}

/** In the form for comparing. */
export function textIn(editor: Editor, field: Field): string {
  return canonicalText(field === 'title' ? fieldText(editor.title) : bodyText(editor.body))
}

export function isEmptyField(editor: Editor, field: Field): boolean {
  return !textIn(editor, field) && (field === 'title' || atomsOf(editor.body).length === 0)
}

export function isEmptyDraft(editor: Editor): boolean {
  return isEmptyField(editor, 'title') && isEmptyField(editor, 'body')
}

export function isEditable(field: HTMLElement): boolean {
  return isTextField(field) ? !field.disabled && !field.readOnly : field.isContentEditable
}

export function hasFocus(field: Element): boolean {
  return document.hasFocus() && field.contains(document.activeElement)
}

/** The selection, if it is one range that lies in the field. */
export function rangeIn(field: Element): Range | undefined {
  const selection = getSelection()
  if (selection?.rangeCount !== 1) return undefined
  const isInside = field.contains(selection.anchorNode) && field.contains(selection.focusNode)
  return isInside ? selection.getRangeAt(0) : undefined
}

export function selectedText(): string {
  return getSelection()?.toString() ?? ''
}

function findCandidates(): FieldCandidates {
  const inputs = allShown(document, 'textarea,input').filter(isTitleLike).filter(isEditable)
  const editables = allShown(document, EDITABLE)
  const titles = inputs.length > 0 ? inputs : editables.filter(isTitleLike)
  const mirrors = allShown(document, '.ProseMirror').filter((mirror) => !isTitleLike(mirror))
  return { titles, bodies: mirrors.length > 0 ? mirrors : editables.filter(isBodyLike) }
}

function isTitleLike(element: Element): boolean {
  const names = namesOf(element)
  return /标题|title/iu.test(names) && !/搜索|密码|手机|作者|正文/u.test(names)
}

function isBodyLike(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect()
  if (width < MIN_BODY.width || height < MIN_BODY.height) return false
  if (element.parentElement?.closest(EDITABLE)) return false
  return !isTitleLike(element) && !namesOf(element).includes('搜索')
}

function namesOf(element: Element): string {
  return attributeText(element, ['placeholder', 'aria-label', 'name', 'id', 'class'])
}
