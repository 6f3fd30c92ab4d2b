import type { ReactNode } from 'react'

interface PageHeaderProps {
  title: ReactNode
  /** What the page belongs to, in small type above the title. */
  topic?: ReactNode
  /** One line. */
  description?: ReactNode
  /** Quiet ones first, the primary one last. */
  actions?: ReactNode
}

export function PageHeader({ title, topic, description, actions }: PageHeaderProps) {
  return (
    <header className="vyr-page-head">
      <div>
        {topic && <div className="cap muted">{topic}</div>}
        <h1>{title}</h1>
        {description && <p>{description}</p>}
      </div>
      {actions && <div className="vyr-actions">{actions}</div>}
    </header>
  )
}
