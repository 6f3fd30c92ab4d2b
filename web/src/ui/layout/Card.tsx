import { useId, type ComponentProps, type ReactNode } from 'react'
import { classNames } from '../class-names.ts'

interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: ReactNode
  /** One line below the title. */
  description?: ReactNode
  /** Stands at the right of the title. */
  actions?: ReactNode
  /** Lists and tables reach to the card's edge; all else is padded. */
  padded?: boolean
}

export function Card({
  title,
  description,
  actions,
  padded = false,
  className,
  children,
  ...props
}: CardProps) {
  const titleId = useId()
  return (
    <section
      className={classNames('vyr-card', className)}
      aria-labelledby={title ? titleId : undefined}
      {...props}
    >
      {(title || actions) && (
        <div className="vyr-card-head">
          {title && (
            <div className="min-w-0">
              <h2 id={titleId}>{title}</h2>
              {description && <p className="soft dense">{description}</p>}
            </div>
          )}
          {actions && <div className="vyr-actions ml-auto">{actions}</div>}
        </div>
      )}
      {padded ? <div className="vyr-card-body">{children}</div> : children}
    </section>
  )
}
