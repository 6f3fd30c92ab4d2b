interface OptionsProps {
  /** The labels by value, in their order. */
  of: Readonly<Record<string, string | { label: string }>>
}

/** The entries of a `Select`, from a table. */
export function Options({ of }: OptionsProps) {
  return Object.entries(of).map(([value, entry]) => (
    <option key={value} value={value}>
      {typeof entry === 'string' ? entry : entry.label}
    </option>
  ))
}
