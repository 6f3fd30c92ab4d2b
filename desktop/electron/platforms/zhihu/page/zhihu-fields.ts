import { only } from '../../../page/elements.ts'
import { attributeText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { EDITABLE, type Editor } from '../../../page/editing.ts'

export const DIALOG = '[role="dialog"],.Modal,.modal'

const TITLE_HINT = /标题|title/iu
const OTHER_FIELD_HINT = /标题|title|搜索|链接|网址|摘要|关键词|手机号|密码/iu

/** Title field and body, when each is there exactly once. Looked up anew for every command. */
export function findEditor(): Editor | undefined {
  const { titles, bodies } = fieldCandidates()
  const [title, body] = [only(titles), only(bodies)]
  return title && body && { title, body }
}

export function fieldCandidates(): { titles: HTMLElement[]; bodies: HTMLElement[] } {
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
