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
  // The value of a box that is ticked says nothing, and "on" where the page gives none.
  if (input.type === 'checkbox' || input.type === 'radio') {
    return input.checked === input.defaultChecked
  }
  // Frameworks show the choice of their own lists in a field that nobody can type in.
  return input.readOnly || input.value === input.defaultValue
}

function isUntouchedSelect({ multiple, options }: HTMLSelectElement): boolean {
  const choices = [...options]
  const isMarked = choices.some((option) => option.defaultSelected)
  // A list that marks no choice begins with the first that can be made.
  const first = multiple || isMarked ? undefined : choices.find((option) => !option.disabled)
  return choices.every((option) => option.selected === (option.defaultSelected || option === first))
}
