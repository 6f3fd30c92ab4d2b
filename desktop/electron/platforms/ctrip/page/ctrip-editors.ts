/** The editors of title and body. The page only reads them; the host types. */
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { BUTTONS, clickOnly, findPressable, labelled } from '../../kit/page/controls.ts'
import { EDITABLE, isBlank, type Editor } from '../../../page/editing.ts'
import type { Refusal } from '../../kit/common-commands.ts'
import type { CtripCommands, EditorIndex } from '../ctrip-commands.ts'

/** The page keeps tiny elements around that nobody can see. */
export const SHOWN = { largerThan: 4 }

const DRAFT_EDITOR = `.DraftEditor-root .public-DraftEditor-content${EDITABLE}`

/** Looked up anew for every command. */
export function findEditor(): Editor | undefined {
  const [title, body, another] = editorCandidates()
  return title && body && !another ? { title, body } : undefined
}

/** From the top down: nothing else tells the title from the body. */
export function editorCandidates(): HTMLElement[] {
  const editables = allVisible(document, EDITABLE, SHOWN).toSorted(
    (one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top,
  )
  const drafts = editables.filter((editable) => editable.matches(DRAFT_EDITOR))
  return drafts.length === 2 ? drafts : editables
}

export function reads(editor: HTMLElement, text: string): boolean {
  return canonicalText(editor.innerText) === canonicalText(text)
}

export function inspectEditor(): CtripCommands['inspect']['answer'] {
  const editor = findEditor()
  const editorCount = editorCandidates().length
  return {
    ready: editor !== undefined,
    empty: editor !== undefined && reads(editor.title, '') && reads(editor.body, ''),
    ambiguous: editorCount > 2,
    login: false,
    editorCount,
  }
}

export function openComposer(): CtripCommands['openComposer']['answer'] {
  if (findEditor()) return { opened: false, ready: true }
  return { opened: clickOnly(labelled(findPressable(document, BUTTONS, SHOWN), '发布图文')) }
}

/** Where a click puts the caret into an empty editor. */
export function focusPoint({
  index,
  expectedTitle,
}: CtripCommands['focus']['input']): CtripCommands['focus']['answer'] {
  const editor = findEditor()
  const field = editor && fieldAt(editor, index)
  if (!field) return { ok: false, reason: 'editor' }
  if (!isBlank(field)) return { ok: false, reason: 'not-empty' }
  if (index === 1 && !reads(editor.title, expectedTitle)) return { ok: false, reason: 'title' }
  field.scrollIntoView({ block: 'center', behavior: 'instant' })
  const { left, top, height } = field.getBoundingClientRect()
  return { ok: true, x: Math.round(left + 12), y: Math.round(top + Math.min(12, height / 2)) }
}

export function readInputState({
  index,
  expectedTitle,
  expectedText,
}: CtripCommands['input-state']['input']): CtripCommands['input-state']['answer'] | Refusal {
  const editor = findEditor()
  const field = editor && fieldAt(editor, index)
  if (!field) return { ready: false }
  return {
    ready: true,
    focused: hasCaret(field),
    empty: isBlank(field),
    matches: reads(field, expectedText),
    titleMatches: reads(editor.title, expectedTitle),
  }
}

function fieldAt({ title, body }: Editor, index: EditorIndex): HTMLElement | undefined {
  return [title, body][index]
}

function hasCaret(field: HTMLElement): boolean {
  const selection = getSelection()
  return (
    document.hasFocus() &&
    field.contains(document.activeElement) &&
    selection?.rangeCount === 1 &&
    selection.isCollapsed &&
    field.contains(selection.anchorNode)
  )
}
