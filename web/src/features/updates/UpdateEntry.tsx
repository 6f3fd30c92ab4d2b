import { lazy, startTransition, Suspense, useState } from 'react'
import type { UpdateFacet } from '#bridge/update-channel.ts'
import { Ring } from '../../ui/controls/Button.tsx'
import { classNames } from '../../ui/class-names.ts'
import { Icon } from '../../ui/Icon.tsx'
import { desktopBridge } from '../../session/bridge.ts'
import { describeUpdateStatus } from './update-status.ts'
import { useUpdates } from './use-updates.ts'
import './updates.css'

// The entry stands on the sign-in page, whose scripts hold up every start.
const UpdateDialog = lazy(async () => ({
  default: (await import('./UpdateDialog.tsx')).UpdateDialog,
}))

export interface UpdateEntryProps {
  /** Show the icon alone, as the collapsed sidebar does. */
  collapsed?: boolean
}

/** The state of the desktop client's own updates. Nothing where no host offers them. */
export function UpdateEntry({ collapsed = false }: UpdateEntryProps) {
  const updates = desktopBridge()?.updates
  return updates ? <Entry updates={updates} collapsed={collapsed} /> : null
}

function Entry({ updates, collapsed }: { updates: UpdateFacet; collapsed: boolean }) {
  const { snapshot, command, run } = useUpdates(updates)
  const [open, setOpen] = useState(false)
  const view = describeUpdateStatus(snapshot, command)
  return (
    <>
      <button
        type="button"
        className={classNames(
          'vyr-update vyr-update-entry',
          `is-${view.tone}`,
          collapsed && 'is-collapsed',
        )}
        aria-haspopup="dialog"
        aria-label={view.entryAriaLabel}
        title={view.entryAriaLabel}
        // Outside of a transition React would hold the loaded dialog back for 300 ms.
        onClick={() => startTransition(() => setOpen(true))}
      >
        {view.icon ? <Icon name={view.icon} size={18} /> : <Ring large />}
        {!collapsed && (
          <>
            <span className="min-w-0 grow">
              {view.entryTitle}
              <small role="status">{view.entrySubtitle}</small>
            </span>
            <Icon name="chevron-right" size={14} />
          </>
        )}
      </button>
      <Suspense>
        {open && (
          <UpdateDialog
            snapshot={snapshot}
            command={command}
            onCommand={(name) => void run(name)}
            onClose={() => setOpen(false)}
          />
        )}
      </Suspense>
    </>
  )
}
