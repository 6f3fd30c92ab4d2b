import { Field, Input } from '../../../ui/controls/Field.tsx'

interface CountFieldProps {
  label: string
  'aria-label'?: string
  max: number
  /** 0 stands for the empty field. */
  value: number
  onChange: (value: number) => void
}

/** A required number from 1 up. */
export function CountField({ label, value, onChange, ...props }: CountFieldProps) {
  return (
    <Field label={label}>
      <Input
        required
        type="number"
        min={1}
        value={value || ''}
        onChange={(event) => onChange(Number(event.target.value))}
        {...props}
      />
    </Field>
  )
}
