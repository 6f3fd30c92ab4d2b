import { useLocation, useNavigate } from 'react-router'
import { Icon } from '../../ui/Icon.tsx'
import { isCurrentSubEntry, type SubEntry } from '../routing/sub-navigation.ts'

export function SubNavigation({ entries }: { entries: readonly SubEntry[] }) {
  const navigate = useNavigate()
  const { pathname, search } = useLocation()
  return (
    <div className="vyr-side-sub">
      {entries.map(({ to, label, icon }) => (
        <button
          key={to}
          type="button"
          aria-current={isCurrentSubEntry(to, pathname, search) ? 'page' : undefined}
          data-operation-label={label}
          onClick={() => void navigate(to)}
        >
          <Icon name={icon} />
          {label}
        </button>
      ))}
    </div>
  )
}
