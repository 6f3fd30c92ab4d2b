import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { controlLabel, findPressable, labelled } from '../../kit/page/controls.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'

const TAG_ROW = '.form-tag-box.required'
const PICKER = '.mark_selection_box'
const GENERAL_TAG = /技术|架构|研发|工程|人工智能|文档|数据|运维|开发|内容运营|需求分析/u
const GENERAL_CATEGORIES = ['软件工程', '人工智能', '搜索', '开发工具', '学习和成长']

/** Without one the platform refuses the article, and its button would have had its one click. */
export function lacksRequiredTag(dialog: HTMLElement): boolean {
  const [row] = allVisible(dialog, TAG_ROW, SHOWN)
  return row !== undefined && !hasTag(row)
}

/**
 * The publish dialog demands a tag. Each call takes one step towards one and names it; undefined once
 * nothing is left to do.
 */
export function completeRequiredTag(dialog: HTMLElement, title: string): string | undefined {
  const [row] = allVisible(dialog, TAG_ROW, SHOWN)
  if (!row) return undefined
  const isTagged = hasTag(row)
  const picker = row.querySelector(PICKER) ?? document.querySelector(PICKER)
  if (!picker || !isVisible(picker, SHOWN)) {
    if (isTagged) return undefined
    findPressable(row, 'button.tag__btn-tag', SHOWN)[0]?.click()
    return 'tag-picker-opening'
  }
  if (!isTagged) return pickTag(picker, canonicalText(title))
  const close = picker.querySelector<HTMLElement>('button.modal__close-button')
  if (isVisible(close, SHOWN)) close?.click()
  return 'tag-picker-closing'
}

function hasTag(row: Element): boolean {
  return allVisible(row, '.mark_selection_title_el_tag .el-tag', SHOWN).length > 0
}

function pickTag(picker: Element, title: string): string {
  const isInTitle = (choice: Element) =>
    controlLabel(choice).length >= 2 && title.includes(controlLabel(choice))

  const chips = allVisible(picker, '.mark_add_tag_right .el-tag', SHOWN)
  const chip =
    chips.find(isInTitle) ?? chips.find((tag) => GENERAL_TAG.test(tag.textContent)) ?? chips[0]
  if (chip) {
    chip.click()
    return 'tag-selecting'
  }
  const categories = allVisible(picker, '.mark_add_tag_left li', SHOWN).filter(
    (item) => controlLabel(item) !== '推荐',
  )
  const category =
    categories.find(isInTitle) ?? labelled(categories, ...GENERAL_CATEGORIES)[0] ?? categories[0]
  category?.click()
  return category ? 'tag-category-selecting' : 'tag-options-pending'
}
