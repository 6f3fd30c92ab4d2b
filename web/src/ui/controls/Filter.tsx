import type { ComponentProps } from 'react'
import { classNames } from '../class-names.ts'

interface FilterProps extends ComponentProps<'button'> {
  pressed: boolean
  /** What it counts waits for the user. */
  warning?: boolean
}

/** One of several pills above a list: label and count. */
export function Filter({ pressed, warning = false, className, ...props }: FilterProps) {
  return (
    <button
      type="button"
      className={classNames('vyr-filter', warning && 'is-warning', className)}
      aria-pressed={pressed}
      {...props}
    />
  )
}
