import { attributeText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { EDITABLE, editorOf, type Editor, type FieldCandidates } from '../../../page/editing.ts'

export const DIALOG = '[role="dialog"],.Modal,.modal'

const TITLE_HINT = /标题|title/iu
const OTHER_FIELD_HINT = /标题|title|搜索|链接|网址|摘要|关键词|手机号|密码/iu

/** Title field and body, when each is there exactly once. Looked up anew for every command. */
export function findEditor(): Editor | undefined {
  return editorOf(fieldCandidates())
}

export function fieldCandidates(): FieldCandidates {
  const titles = allVisible<HTMLInputElement>(document, `input,textarea,${EDITABLE}`).filter(
    (field) => TITLE_HINT.test(hintOf(field)) && !field.disabled && !field.readOnly,
  )
  const bodies = allVisible(document, EDITABLE).filter((field) => {
    const { width, height } = field.getBoundingClientRect()
    const outermost = !field.parentElement?.closest(EDITABLE)
    return width >= 260 && height >= 20 && outermost && !OTHER_FIELD_HINT.test(hintOf(field))
  })
  return { titles, bodies }
}

function hintOf(field: Element): string {
  return attributeText(field, ['placeholder', 'data-placeholder', 'aria-label'])
}
