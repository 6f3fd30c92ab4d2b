import type { ComponentProps } from 'react'
import { classNames } from '../class-names.ts'

interface SwitchProps extends Omit<ComponentProps<'button'>, 'onChange'> {
  checked: boolean
  onChange: (checked: boolean) => void
}

/** Takes effect at once and says its state in a word; a form uses a check box instead. */
export function Switch({ checked, onChange, className, ...props }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      className={classNames('vyr-switch', className)}
      onClick={() => onChange(!checked)}
      {...props}
    />
  )
}
