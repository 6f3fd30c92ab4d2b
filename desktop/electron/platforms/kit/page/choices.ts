/** Radio buttons and tick boxes, which platforms build of inputs as well as of roles. */
import { only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { DeclarationState } from '../common-commands.ts'
import { controlLabel, isEnabled } from './controls.ts'
import { SHOWN } from './page-basics.ts'

const DENIES_AI = /不含|未使用|非AI|不使用/u

/** What must be clicked for a label, or for an element that plays the control itself. */
export function controlOfChoice(choice: HTMLElement): HTMLElement | undefined {
  return (
    document.getElementById(choice.getAttribute('for') ?? '') ??
    choice.querySelector<HTMLElement>('input[type="radio"],input[type="checkbox"]') ??
    (choice.matches('[role="radio"],[role="checkbox"]') ? choice : undefined)
  )
}

export function isTicked(control: Element | undefined): boolean {
  return control?.matches(':checked,[aria-checked="true"]') === true
}

/** The page's one choice that says, in the platform's words, that AI had a hand in the article. */
export function declareByTick(namesAi: RegExp, write: boolean): DeclarationState {
  const declaresAi = (text: string) =>
    text.length <= 100 && namesAi.test(text) && !DENIES_AI.test(text)
  const controls = allVisible(document, 'label,[role="radio"],[role="checkbox"]', SHOWN)
    .filter((choice) => declaresAi(controlLabel(choice) || canonicalText(choice.ariaLabel)))
    .flatMap((choice) => controlOfChoice(choice) ?? [])
  const control = only([...new Set(controls)].filter(isEnabled))
  if (!control) return { available: false, verified: false }
  if (write && !isTicked(control)) control.click()
  return { available: true, verified: isTicked(control) }
}
