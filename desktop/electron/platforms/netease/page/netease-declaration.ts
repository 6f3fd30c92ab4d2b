/** The control with which an author declares that AI had a hand in the article. */
import { only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { sameList } from '../../kit/lists.ts'
import { declareByTick } from '../../kit/page/choices.ts'
import { controlLabel, isEnabled } from '../../kit/page/controls.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import type { NeteaseCommands } from '../netease-commands.ts'

type Answer = NeteaseCommands['ai']['answer']

const NAMES_AI = /AI创作内容|AI生成内容|内容由AI生成|生成式AI/u
const BY_AI = '内容由AI生成'
const STATEMENTS = [BY_AI, '个人原创，仅供参考', '取材网络，谨慎辨别', '虚构演绎，仅供娱乐']

const UNAVAILABLE: Answer = { available: false, verified: false }
const PENDING: Answer = { available: true, verified: false, pending: true }

/** The selector that was opened last: a second click would close its menu again. */
const marks = globalThis as { __vyrNeteaseAiSelector?: Element }

/** Without `write` it only looks. Switch, menu and choice take one call each. */
export function declareAi({ write = false }: { write?: boolean }): Answer {
  const labels = allVisible(document, 'label[for="easy-form-creativeStatement"]', SHOWN)
  if (labels.length === 0) return declareByTick(NAMES_AI, write)
  const field = only(labels)?.closest('.ne-easy-form-field')
  return field ? declareInStatementField(field, write) : UNAVAILABLE
}

function declareInStatementField(field: Element, write: boolean): Answer {
  const toggle = only(allVisible<HTMLButtonElement>(field, 'button.custom-switcher', SHOWN))
  if (toggle?.value === 'false') {
    if (write && isEnabled(toggle)) toggle.click()
    return PENDING
  }
  if (toggle?.value !== 'true') return UNAVAILABLE
  const selector = only(allVisible(field, '.ne-input-container', SHOWN))
  if (!selector) return PENDING
  if (canonicalText(selector.querySelector('.ne-input-mask-content')?.textContent) === BY_AI) {
    return { available: true, verified: true }
  }
  if (write) chooseStatement(selector)
  return PENDING
}

function chooseStatement(selector: HTMLElement): void {
  const menus = allVisible(document, '.ne-select-menu[role="listbox"]', SHOWN)
  if (menus.length === 0 && marks.__vyrNeteaseAiSelector !== selector) {
    marks.__vyrNeteaseAiSelector = selector
    selector.click()
  }
  const menu = only(menus)
  const options = menu ? allVisible(menu, '[role="option"]', SHOWN) : []
  const [first] = options
  // Any other list belongs to another field.
  if (!first || !sameList(options.map(controlLabel), STATEMENTS)) return
  if (isEnabled(first) && !first.matches('.ne-menu-item-disabled')) first.click()
}
