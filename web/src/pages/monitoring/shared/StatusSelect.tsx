import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'

interface StatusSelectProps {
  label: string
  labels: Readonly<Record<string, string>>
  /** Empty for all. */
  value: string
  onChange: (status: string) => void
}

export function StatusSelect({ label, labels, value, onChange }: StatusSelectProps) {
  return (
    <Select
      className="w-auto"
      aria-label={label}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    >
      <option value="">全部状态</option>
      <Options of={labels} />
    </Select>
  )
}
