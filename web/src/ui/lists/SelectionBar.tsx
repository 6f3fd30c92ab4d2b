import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../class-names.ts'

interface SelectionBarProps extends ComponentProps<'div'> {
  summary: ReactNode
}

/** Floats above the page while rows are selected: what is chosen at the left, actions at the right. */
export function SelectionBar({ summary, className, children, ...props }: SelectionBarProps) {
  return (
    <div
      className={classNames('vyr-bar', className)}
      data-focus-layer
      role="region"
      aria-label="批量操作"
      {...props}
    >
      <span role="status">{summary}</span>
      <div className="vyr-actions">{children}</div>
    </div>
  )
}
