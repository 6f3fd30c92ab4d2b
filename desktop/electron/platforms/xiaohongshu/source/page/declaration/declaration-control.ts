/** The control that declares a note's AI content: a select in the final form, or an older checkbox. */
import { all, innermost, only } from '../../../../../page/elements.ts'
import { wordsOf } from '../../../../kit/page/page-basics.ts'
import { allShown, shown } from '../../../shared/page/shown.ts'

const AI_DECLARATION = '笔记含AI合成内容'

export const SHOWN = { inHidden: false, collapse: false }

// The live page spells the attribute `lass` on some of its wrappers.
const WRAPPERS =
  '.declaration-wrapper.d-select-wrapper,[lass~="declaration-wrapper"].d-select-wrapper'
const BOXES = 'input[type="checkbox"],input[type="radio"]'
const TOGGLES = '[role="checkbox"],[role="radio"],[role="switch"],button[aria-pressed]'

export type DeclarationControl = SelectControl | LegacyControl

export interface SelectControl {
  kind: 'select'
  node: HTMLElement
  valueSelected: boolean
  /** The value stands, and no open menu could still change it. */
  selected: boolean
  menu: HTMLElement | undefined
  option: HTMLElement | undefined
  trigger: HTMLElement | undefined
}

interface LegacyControl {
  kind: 'legacy'
  node: HTMLElement
  box: HTMLInputElement | undefined
  selected: boolean
}

export function findDeclarationControl(): DeclarationControl | undefined {
  const sections = all(document, '.publish-page-content-content-extra')
  if (sections.length === 0) return findLegacyControl(document)
  const section = only(sections.filter((found) => shown(found, SHOWN)))
  if (!section) return undefined
  const wrappers = all(section, WRAPPERS)
  if (wrappers.length === 0) return findLegacyControl(section)
  const wrapper = only(wrappers.filter((found) => shown(found, SHOWN) && isEnabled(found)))
  return wrapper && readSelect(wrapper)
}

export function controlText(element: Element): string {
  return element.textContent.trim().normalize('NFC')
}

export function isEnabled(control: Element): boolean {
  return !control.closest(
    ':disabled,[disabled],[aria-disabled="true"],.disabled,.d-select-disabled',
  )
}

function readSelect(node: HTMLElement): SelectControl | undefined {
  const value = readValue(node)
  const [menu, otherMenu] = allShown(document, '.declaration-drop-down', SHOWN)
  const choices = menu ? allShown(menu, 'button,[role="option"],li,div,span', SHOWN) : []
  const [option, otherOption] = innermost(
    choices.filter((choice) => controlText(choice) === AI_DECLARATION),
  )
  if (value === undefined || otherMenu || otherOption || (option && !isEnabled(option))) {
    return undefined
  }
  const valueSelected = value === AI_DECLARATION
  const select = only(allShown(node, '.d-select', SHOWN))
  const trigger = select && isEnabled(select) ? select : undefined
  const selected = valueSelected && !menu
  return { kind: 'select', node, valueSelected, selected, menu, option, trigger }
}

/** Empty while the placeholder stands; undefined for a select that is built otherwise. */
function readValue(wrapper: HTMLElement): string | undefined {
  const [description, another] = all(wrapper, '.d-select-description')
  if (another) return undefined
  if (description && shown(description, SHOWN)) return controlText(description)
  const placeholder = only(allShown(wrapper, '.d-select-placeholder', SHOWN))
  if (!placeholder || controlText(placeholder) !== '添加内容类型声明') return undefined
  const isEmpty =
    !description ||
    (controlText(description) === '' &&
      description.childElementCount === 0 &&
      description.nextElementSibling === placeholder)
  return isEmpty ? '' : undefined
}

function findLegacyControl(scope: ParentNode): LegacyControl | undefined {
  const controls = new Map<Element, LegacyControl>()
  for (const label of all(scope, 'label,span,div,button').filter(namesAi)) {
    if (!shown(label, SHOWN)) continue
    const { parentElement: parent } = label
    const node = label.closest('label') ?? (parent && namesAi(parent) ? parent : label)
    const boxes = boxesOf(node)
    for (const box of boxes) controls.set(box, { kind: 'legacy', node, box, selected: box.checked })
    if (boxes.length === 0 && label.matches(TOGGLES) && isEnabled(label)) {
      const selected = label.ariaChecked === 'true' || label.ariaPressed === 'true'
      controls.set(label, { kind: 'legacy', node: label, box: undefined, selected })
    }
  }
  return only([...controls.values()])
}

function boxesOf(node: HTMLElement): HTMLInputElement[] {
  const isLabel = node instanceof HTMLLabelElement && namesAi(node)
  const named = isLabel && node.htmlFor
  const boxes = named
    ? all<HTMLInputElement>(document, BOXES).filter(({ id }) => id === named)
    : all<HTMLInputElement>(node, BOXES)
  // A styled checkbox hides its input behind the label.
  return boxes.filter((box) => isEnabled(box) && (isLabel || shown(box, SHOWN)))
}

function namesAi(element: Element): boolean {
  return wordsOf(element) === AI_DECLARATION
}
