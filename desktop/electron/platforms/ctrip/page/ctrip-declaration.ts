/** The control with which an author declares that AI had a hand in the note. */
import { only } from '../../../page/elements.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import type { DeclarationState } from '../../kit/common-commands.ts'
import { controlLabel, findPressable, labelled } from '../../kit/page/controls.ts'
import { SHOWN } from './ctrip-editors.ts'
import { pressMouse } from './ctrip-form.ts'

const BY_AI = '含AI合成内容'
const OPTION = '.ant-select-item-option:not(.ant-select-item-option-disabled)'

interface Control {
  verified: boolean
  /** One step towards the declaration. */
  advance: () => void
}

/** Without `write` it only looks. Opening the list and picking from it take one call each. */
export function declareAi({ write }: { write?: boolean }): DeclarationState {
  const before = findControl()
  if (write && before && !before.verified) before.advance()
  const control = write ? findControl() : before
  return { available: control !== undefined, verified: control?.verified === true }
}

function findControl(): Control | undefined {
  const shown = (selector: string) => allVisible(document, selector, SHOWN)
  const contained = shown('.content-declaration-container .content-declaration-select')
  const [select, another] =
    contained.length > 0 ? contained : shown('.ant-select.content-declaration-select')
  if (select) return another ? undefined : selectControl(select)
  const tags = shown('.content-ai-tag-item')
  const tag = only(tags.filter((item) => controlLabel(item).includes(`笔记${BY_AI}`)))
  return tag && { verified: tag.matches(':has(.icon-selected)'), advance: () => tag.click() }
}

function selectControl(select: HTMLElement): Control {
  const chosen = labelled(allVisible(select, '.ant-select-selection-item', SHOWN), BY_AI)
  const combobox = select.querySelector('[role="combobox"]')
  return {
    verified: chosen.length === 1,
    advance() {
      const option = combobox && findOption(combobox)
      const opener = select.querySelector('.ant-select-selector')
      if (option) option.click()
      else if (opener && combobox?.ariaExpanded !== 'true') pressMouse(opener)
    },
  }
}

/** Only in the list that this select names: the page's other selects open theirs alike. */
function findOption(combobox: Element): HTMLElement | undefined {
  const listId = combobox.getAttribute('aria-controls') || combobox.getAttribute('aria-owns')
  const popup = document.getElementById(listId ?? '')?.closest('.ant-select-dropdown')
  if (!popup || !isVisible(popup, SHOWN)) return undefined
  return only(labelled(findPressable(popup, OPTION, SHOWN), BY_AI))
}
