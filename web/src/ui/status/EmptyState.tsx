import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'
import { Ring } from '../controls/Button.tsx'
import { Icon, type IconName } from '../Icon.tsx'

interface EmptyStateProps {
  /** What the list would hold. */
  icon?: IconName
  /** "暂无…", or "没有匹配的…" when filters hide everything. */
  text: ReactNode
  /** The rows are still to come: a ring turns in place of the icon. */
  loading?: boolean
  /** The rows couldn't be read: a cross stands in place of the icon. */
  failed?: boolean
  /** The next step. */
  children?: ReactNode
}

export function EmptyState({ icon, text, loading, failed, children }: EmptyStateProps) {
  const sign = failed ? 'circle-x' : icon
  return (
    <div
      className={classNames('vyr-empty', failed && 'is-failure')}
      role={loading ? 'status' : undefined}
    >
      <span className="vyr-ripple">
        {loading ? <Ring large /> : sign && <Icon name={sign} size={24} />}
      </span>
      <b>{text}</b>
      {children}
    </div>
  )
}
