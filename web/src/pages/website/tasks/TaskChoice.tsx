import { useId } from 'react'
import { SearchableSelect, type SelectOption } from '../../../ui/controls/SearchableSelect.tsx'

interface TaskChoiceProps {
  label: string
  placeholder: string
  /** That of an option, or a typed text. */
  value: string
  options: readonly SelectOption[]
  /** A typed text may be chosen; it is reported as a label without a value. */
  custom?: boolean
  width?: number
  onChange: (option: SelectOption) => void
}

export function TaskChoice({ label, custom, width, ...choice }: TaskChoiceProps) {
  const { value, options } = choice
  return (
    <SearchableSelect
      {...choice}
      id={useId()}
      label={value && (options.find((option) => option.value === value)?.label ?? value)}
      ariaLabel={label}
      listLabel={label}
      searchPlaceholder={`搜索${label}`}
      allowCustom={custom}
      width={width ?? '100%'}
    />
  )
}
