/** The control with which an author declares that AI had a hand in the article. */
import { EDITABLE } from '../../../page/editing.ts'
import { ancestorsOf, isLeaf, only } from '../../../page/elements.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { declareInMenu, declareInSelect } from '../../kit/page/declaration-controls.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import type { ZhihuCommands } from '../zhihu-commands.ts'

type Request = ZhihuCommands['ai']['input']

const CHOOSERS = 'select,[role="combobox"]'
const LABEL = /^创作者?声明[:：]?$/u
const OUTSIDE_EDITOR = { outside: EDITABLE }

/** Without `write` it only looks. A choice just made shows on a later call. */
export function declareAi(request: Request): ZhihuCommands['ai']['answer'] {
  const control = findControl()
  if (!control) return { available: false, verified: false }
  const verified =
    control instanceof HTMLSelectElement
      ? declareInSelect(control, request, namesAi)
      : declareInMenu(control, request, namesAi)
  return { available: true, verified }
}

function namesAi(element: Element | undefined): boolean {
  const text = wordsOf(element)
  return (
    /AI|人工智能|智能生成|辅助创作/iu.test(text) &&
    !/AI配图|创作助手|不使用|未使用|不含|非AI|条款/iu.test(text)
  )
}

function findControl(): HTMLElement | undefined {
  const labels = allVisible(document, 'label,span,div,p', OUTSIDE_EDITOR).filter(
    (label) => (label.localName === 'label' || isLeaf(label)) && LABEL.test(wordsOf(label)),
  )
  const named = allVisible(document, CHOOSERS).filter((control) =>
    control.ariaLabel?.includes('创作声明'),
  )
  const labelled = labels.flatMap((label) => [
    document.getElementById(label.getAttribute('for') ?? ''),
    controlBeside(label),
  ])
  const controls = [...new Set([...named, ...labelled])].filter((control) =>
    isVisible(control, OUTSIDE_EDITOR),
  )
  return only(controls.length > 0 ? controls : unlabelledToggles()) ?? undefined
}

function controlBeside(label: HTMLElement): HTMLElement | undefined {
  for (const row of ancestorsOf(label, 2)) {
    const controls = allVisible(row, `${CHOOSERS},button`, OUTSIDE_EDITOR).filter(
      (control) => !label.contains(control) && !/发布|发表|提交/u.test(control.textContent),
    )
    const choosers = controls.filter((control) => control.matches(CHOOSERS))
    const control = only(choosers.length > 0 ? choosers : controls)
    if (control) return control
  }
  return undefined
}

function unlabelledToggles(): HTMLElement[] {
  const toggles = allVisible(
    document,
    'button[role="combobox"][id^="Popover"][id$="-toggle"]',
    OUTSIDE_EDITOR,
  )
  return toggles.filter((toggle) => wordsOf(toggle) === '无声明' || namesAi(toggle))
}
