import type { ReactNode } from 'react'
import { Icon, type IconName } from '../Icon.tsx'

interface EmptyStateProps {
  icon: IconName
  /** "暂无…", or "没有匹配的…" when filters hide everything. */
  text: ReactNode
  /** The next step. */
  children?: ReactNode
}

export function EmptyState({ icon, text, children }: EmptyStateProps) {
  return (
    <div className="vyr-empty">
      <span className="vyr-ripple">
        <Icon name={icon} size={24} />
      </span>
      <b>{text}</b>
      {children}
    </div>
  )
}
