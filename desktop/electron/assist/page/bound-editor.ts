/** The title field and the body that the assistance has named, found again by the marks they bear. */
import { isTextField, type Editor } from '../../page/editing.ts'
import { contentOf, findMarked, findNode, isEditable, removeMarks } from './marked-nodes.ts'

const ROLE = 'data-vyr-ai-role'

export function findRole(role: 'title' | 'body'): HTMLElement | undefined {
  return findMarked(ROLE, role)
}

/** Its body is the element that holds the text, also where that lies in a frame. */
export function findBoundEditor(): Editor | undefined {
  const [title, marked] = [findRole('title'), findRole('body')]
  const body = marked && contentOf(marked)
  return title && body && { title, body }
}

/**
 * Only two fields that can be written in are bound. Text put into any other element would show, and
 * pass every check, while the platform's editor stays empty.
 */
export function bindEditor(titleIdx: number, bodyIdx: number): boolean {
  const [title, body] = [findNode(titleIdx), findNode(bodyIdx)]
  if (!title || !body || title.contains(body) || body.contains(title)) return false
  if (!isWritable(title) || !isWritable(body)) return false
  removeMarks(ROLE)
  title.setAttribute(ROLE, 'title')
  body.setAttribute(ROLE, 'body')
  return true
}

function isWritable(field: HTMLElement): boolean {
  if (!isTextField(field)) return isEditable(field)
  return ['text', 'textarea'].includes(field.type) && !field.disabled && !field.readOnly
}
