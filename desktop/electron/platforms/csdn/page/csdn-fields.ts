import { EDITABLE, editorOf, type Editor, type FieldCandidates } from '../../../page/editing.ts'
import { all } from '../../../page/elements.ts'
import { attributeText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'

export const DIALOG = '[role="dialog"],.dialog,.modal'
export const PUBLISH_DIALOG = '.modal__publish-article,.publish-dialog'

export const ANY_DIALOG = `${DIALOG},${PUBLISH_DIALOG}`
const OTHER_FIELD_HINT = /标题|title|搜索|摘要|关键词|手机号|密码/iu

/** Title field and body, when each is there exactly once. Looked up anew for every command. */
export function findEditor(): Editor | undefined {
  return editorOf(fieldCandidates())
}

export function fieldCandidates(): FieldCandidates {
  // The title's input may be hidden: a display of the title stands in its place until that is clicked.
  const titles = all<HTMLInputElement>(
    document,
    'input.article-bar__title,input[placeholder*="标题"]',
  ).filter((field) => !field.disabled && !field.readOnly && !field.closest(ANY_DIALOG))
  const bodies = allVisible(document, `${EDITABLE},textarea`, {
    ...SHOWN,
    outside: ANY_DIALOG,
  }).filter(
    (field) =>
      field.getBoundingClientRect().width >= 260 &&
      !field.parentElement?.closest(EDITABLE) &&
      !OTHER_FIELD_HINT.test(
        attributeText(field, ['placeholder', 'data-placeholder', 'aria-label']),
      ),
  )
  return { titles, bodies }
}
