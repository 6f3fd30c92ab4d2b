import { Button, type ButtonProps } from '../../../ui/controls/Button.tsx'

/** One of the small, quiet buttons that every row of a table repeats. */
export function RowButton({ danger = false, ...props }: ButtonProps & { danger?: boolean }) {
  return <Button small kind={danger ? 'danger' : 'quiet'} soft={danger} {...props} />
}
