import { useState, type ComponentProps } from 'react'
import { Input } from './Field.tsx'

interface LimitedNumberInputProps extends Omit<
  ComponentProps<typeof Input>,
  'type' | 'value' | 'onChange' | 'onBlur'
> {
  /** What the page has made of the text. */
  value: number | undefined
  onType: (text: string) => void
}

/**
 * For a number that the page holds within limits at each key. The text stays as it is typed until the field
 * is left: behind the 1 of an emptied one, 80 would end as 180.
 */
export function LimitedNumberInput({ value, onType, ...props }: LimitedNumberInputProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      {...props}
      type="number"
      value={typed ?? value ?? ''}
      onBlur={() => setTyped(undefined)}
      onChange={({ target }) => {
        setTyped(target.value)
        onType(target.value)
      }}
    />
  )
}
