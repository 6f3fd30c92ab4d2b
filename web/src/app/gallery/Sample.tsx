import type { ReactNode } from 'react'
import { classNames } from '../../ui/class-names.ts'

interface SampleProps {
  title: string
  /** Its share of the page's twelve columns: wide:col-span-…. */
  className?: string
  children: ReactNode
}

export function Sample({ title, className, children }: SampleProps) {
  return (
    <section className={classNames('vyr-card vyr-card-body', className)}>
      <h2 className="cap muted mb-2.5">{title}</h2>
      <div className="grid gap-3">{children}</div>
    </section>
  )
}
