/** Common controls with which an author declares that AI had a hand in an article. */
import { only } from '../../../page/elements.ts'
import { allVisible, type VisibilityRule } from '../../../page/visibility.ts'
import type { DeclarationRequest } from '../common-commands.ts'
import { clickOnly } from './controls.ts'
import { wordsOf } from './page-basics.ts'

/** Each platform has its own words for it, and its own look-alikes. */
type NamesAi = (choice: Element | undefined) => boolean

const OPEN_OPTIONS = '[role="listbox"] [role="option"],[role="menu"] [role="menuitemradio"]'

/** Whether a native select shows the declaration. */
export function declareInSelect(
  select: HTMLSelectElement,
  { write }: DeclarationRequest,
  namesAi: NamesAi,
): boolean {
  const option = only([...select.options].filter((choice) => !choice.disabled && namesAi(choice)))
  if (write && option && !option.selected) {
    option.selected = true
    for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }))
  }
  return namesAi(select.selectedOptions[0])
}

/** Whether a button that opens a list shows the declaration. A choice may show only on a later call. */
export function declareInMenu(
  control: HTMLElement,
  { write, choose }: DeclarationRequest,
  namesAi: NamesAi,
  rule?: VisibilityRule,
): boolean {
  if (namesAi(control)) return true
  if (write && control.getAttribute('aria-expanded') !== 'true') {
    control.scrollIntoView({ block: 'center', behavior: 'instant' })
    control.click()
  }
  if (choose) {
    const options = allVisible(document, OPEN_OPTIONS, rule)
    clickOnly(options.filter((option) => wordsOf(option).length < 80 && namesAi(option)))
  }
  return namesAi(control)
}
