import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { classNames } from '../../ui/class-names.ts'
import { Icon, type IconName } from '../../ui/Icon.tsx'

export interface SidebarEntryProps {
  to: string
  label: string
  icon: IconName
  active: boolean
  collapsed: boolean
  unfolded: boolean
  onUnfold: (open: boolean) => void
  /** What unfolds below the entry, if anything does. */
  children: ReactNode
}

export function SidebarEntry(props: SidebarEntryProps) {
  const { to, label, icon, active, collapsed, unfolded, onUnfold, children } = props
  const link = {
    to,
    className: classNames('vyr-side-link', active && 'is-active'),
    'aria-current': active ? ('page' as const) : undefined,
    'data-operation-label': label,
  }
  if (collapsed) {
    return (
      <Link {...link} title={label} aria-label={label}>
        <Icon name={icon} size={20} />
      </Link>
    )
  }
  return (
    <>
      <div className="vyr-side-item">
        <Link {...link}>
          <Icon name={icon} size={18} />
          <span className="truncate">{label}</span>
        </Link>
        {children && (
          <button
            type="button"
            className="vyr-icon-btn"
            aria-label={`${unfolded ? '收起' : '展开'}${label}`}
            aria-expanded={unfolded}
            onClick={() => onUnfold(!unfolded)}
          >
            <Icon name={unfolded ? 'chevron-up' : 'chevron-down'} size={14} />
          </button>
        )}
      </div>
      {unfolded && children}
    </>
  )
}
