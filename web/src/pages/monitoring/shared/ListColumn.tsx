import type { ComponentProps, ReactNode } from 'react'

interface ListColumnProps extends ComponentProps<'section'> {
  title: string
  description?: string
  search?: ReactNode
  pager?: ReactNode
}

/** The narrow list of a `vyr-split`. */
export function ListColumn({
  title,
  description,
  search,
  pager,
  children,
  ...props
}: ListColumnProps) {
  return (
    <section className="vyr-card" aria-label={title} {...props}>
      <div className="vyr-card-head px-4.5">
        <div>
          <h2>{title}</h2>
          {description && <p className="cap muted">{description}</p>}
        </div>
        {search}
      </div>
      <div className="grid grid-cols-1 gap-0.5 p-2 not-last:border-b not-last:border-line empty:hidden">
        {children}
      </div>
      {pager}
    </section>
  )
}
