import type { ComponentProps } from 'react'
import { classNames } from '../class-names.ts'
import { Icon } from '../Icon.tsx'

const ICONS = {
  neutral: 'info',
  success: 'circle-check',
  warning: 'triangle-alert',
  danger: 'circle-x',
} as const

interface NoteProps extends ComponentProps<'div'> {
  /** Neutral when the note only explains. */
  tone?: keyof typeof ICONS
}

/** A few lines that belong to what stands around them. */
export function Note({ tone = 'neutral', className, children, ...props }: NoteProps) {
  return (
    <div className={classNames('vyr-note', `is-${tone}`, className)} {...props}>
      <Icon name={ICONS[tone]} />
      <div>{children}</div>
    </div>
  )
}
