import type { ReactNode } from 'react'

interface PageHeaderProps {
  title: ReactNode
  /** One line. */
  description?: ReactNode
  /** Quiet ones first, the primary one last. */
  actions?: ReactNode
}

export function PageHeader({ title, description, actions }: PageHeaderProps) {
  return (
    <header className="vyr-page-head">
      <div>
        <h1>{title}</h1>
        {description && <p>{description}</p>}
      </div>
      {actions && <div className="vyr-actions">{actions}</div>}
    </header>
  )
}
