import { Button, type ButtonProps } from '../../ui/controls/Button.tsx'

/**
 * A button that spends credits: one gesture presses it once. The service may answer between the two
 * clicks of a double click, and the second would order again, or at a price that has just changed.
 */
export function PaidButton({ onClick, ...props }: ButtonProps) {
  return (
    <Button
      {...props}
      onClick={(event) => (event.detail > 1 ? event.preventDefault() : onClick?.(event))}
      onKeyDown={(event) => {
        if (event.repeat && event.key === 'Enter') event.preventDefault()
      }}
    />
  )
}
