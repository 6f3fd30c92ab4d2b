import { allVisible, type VisibilityRule } from './visibility.ts'

/** Whether leaving the page would lose nothing that somebody has put into its inputs and lists. */
export function isFormUntouched(root: Document, rule: VisibilityRule): boolean {
  return (
    allVisible<HTMLInputElement>(root, 'input', rule).every(isUntouchedInput) &&
    allVisible<HTMLSelectElement>(root, 'select', rule).every(isUntouchedSelect)
  )
}

function isUntouchedInput(input: HTMLInputElement): boolean {
  if (input.type === 'password' || input.type === 'file') return false
  return input.value === input.defaultValue && input.checked === input.defaultChecked
}

function isUntouchedSelect({ options }: HTMLSelectElement): boolean {
  return [...options].every((option) => option.selected === option.defaultSelected)
}
