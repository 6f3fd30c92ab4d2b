import { EDITABLE, editorOf, type Editor, type FieldCandidates } from '../../../page/editing.ts'
import { describedFields } from '../../kit/page/described-fields.ts'

export function isEditorRoute(): boolean {
  return /^#\/article-publish(?:$|[/?])/u.test(location.hash)
}

/** Looked up anew for every command. */
export function findEditor(): Editor | undefined {
  return isEditorRoute() ? editorOf(fieldCandidates()) : undefined
}

export function fieldCandidates(): FieldCandidates {
  return describedFields(`input,textarea,${EDITABLE}`, 30)
}
