/** The control of the publish dialog with which an author declares that AI had a hand in the article. */
import { all, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { DeclarationRequest, DeclarationState } from '../../kit/common-commands.ts'
import { clickOnly } from '../../kit/page/controls.ts'
import { declareInMenu, declareInSelect } from '../../kit/page/declaration-controls.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import { closeTemplateDialog, findPublishDialog } from './csdn-dialogs.ts'

const DROP_DOWN = '.creation-statement-select,.creation-statement-row .el-select'
const DROP_DOWN_ITEM = '.el-select-dropdown__item'
const MENU_BUTTON = '[role="combobox"],button[aria-label*="创作声明"]'

/** Without `write` it only looks. A choice just made may show only on a later call. */
export function declareAi(request: DeclarationRequest): DeclarationState {
  if (request.write) closeTemplateDialog()
  const dialog = findPublishDialog()
  const verified = dialog && declareIn(dialog, request)
  return { available: verified !== undefined, verified: verified === true }
}

/** The dialog has come in four forms. Undefined when it has none of them. */
function declareIn(dialog: HTMLElement, request: DeclarationRequest): boolean | undefined {
  const [dropDown] = allVisible(dialog, DROP_DOWN, SHOWN)
  if (dropDown) return declareInDropDown(dropDown, request)

  const select = allVisible<HTMLSelectElement>(dialog, 'select', SHOWN).find(({ options }) =>
    [...options].some((option) => !option.disabled && namesAi(option)),
  )
  if (select) return declareInSelect(select, request, namesAi)

  const radios = all<HTMLInputElement>(dialog, 'input[type="radio"]')
  const radio = only(radios.filter((input) => namesAi(input.closest('label') ?? input.labels?.[0])))
  if (radio) {
    if (request.write && !radio.checked) radio.click()
    return radio.checked
  }

  const menu = only(allVisible(dialog, MENU_BUTTON, SHOWN))
  return menu && declareInMenu(menu, request, namesAi, SHOWN)
}

function declareInDropDown(dropDown: HTMLElement, { write, choose }: DeclarationRequest): boolean {
  const input = dropDown.querySelector('input')
  if (saysAi(input?.value || dropDown.querySelector(`${DROP_DOWN_ITEM}.selected`)?.textContent)) {
    return true
  }
  // An open list is moved to the end of the document.
  const options = allVisible(document, DROP_DOWN_ITEM, SHOWN).filter(namesAi)
  if (choose) clickOnly(options)
  if (write && options.length === 0) {
    const opener = input ?? dropDown.querySelector<HTMLElement>('.el-input') ?? dropDown
    opener.scrollIntoView({ block: 'center', behavior: 'instant' })
    opener.click()
  }
  return saysAi(input?.value)
}

function namesAi(choice: Element | undefined): boolean {
  return saysAi(choice?.textContent)
}

function saysAi(shown: string | undefined): boolean {
  const text = canonicalText(shown)
  return (
    /AI|人工智能|智能生成|辅助创作|辅助生成/iu.test(text) &&
    !/不使用|未使用|不含|非AI|不是AI|无声明/iu.test(text)
  )
}
