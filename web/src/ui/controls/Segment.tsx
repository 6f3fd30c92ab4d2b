interface SegmentProps<Value extends string> {
  label: string
  /** Two to five short modes of the same data. */
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
  disabled?: boolean
}

export function Segment<Value extends string>({
  label,
  options,
  value,
  onChange,
  disabled,
}: SegmentProps<Value>) {
  return (
    <div className="vyr-segment" role="group" aria-label={label}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          disabled={disabled}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
