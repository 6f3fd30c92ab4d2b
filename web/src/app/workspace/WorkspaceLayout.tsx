import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import type { UserRecord } from '../../contracts/accounts/user-record.ts'
import { PublishingQueueProvider } from '../../features/publishing-queue/publishing-queue.tsx'
import { isDesktopMode } from '../../session/runtime-mode.ts'
import { getSessionUser, onSessionChange } from '../../session/session-store.ts'
import { classNames } from '../../ui/class-names.ts'
import { recordOperationClick } from './click-recorder.ts'
import { LegalNotice } from './LegalNotice.tsx'
import { PageOutlet } from '../routing/PageOutlet.tsx'
import { useMonitorScheduleKeepAlive } from './monitor-schedule.ts'
import { resumeDesktopSession } from './session-resume.ts'
import { Sidebar } from '../sidebar/Sidebar.tsx'
import './workspace.css'

/**
 * The frame of every signed-in page. The content area is the page's grid: a page returns its header
 * and cards side by side, without a container of its own.
 */
export function WorkspaceLayout() {
  const user = useStoredUser()
  const { pathname } = useLocation()
  const narrow = useNarrowViewport()
  const [folded, setFolded] = useState(false)
  const collapsed = folded || narrow

  useMonitorScheduleKeepAlive()
  useEffect(() => {
    void resumeDesktopSession()
  }, [])
  // Every page begins at its top.
  useEffect(() => {
    window.scrollTo(0, 0)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies
  }, [pathname])

  if (!user) return null
  return (
    <PublishingQueueProvider>
      <div
        className={classNames('vyr-workspace', collapsed && 'is-collapsed')}
        onClickCapture={recordOperationClick}
      >
        <Sidebar
          user={user}
          collapsed={collapsed}
          onCollapse={narrow ? undefined : () => setFolded(!folded)}
        />
        <div className="vyr-main">
          <LegalNotice />
          <main className="vyr-page">
            <PageOutlet />
          </main>
        </div>
      </div>
    </PublishingQueueProvider>
  )
}

/** The stored user. A cleared session is the business of what stands around the layout. */
function useStoredUser(): UserRecord | undefined {
  const [user, setUser] = useState(getSessionUser)
  useEffect(() => onSessionChange(() => setUser((last) => getSessionUser() ?? last)), [])
  return user
}

function useNarrowViewport(): boolean {
  // The desktop client's window is often small, and its pages are the widest.
  const [condition] = useState(() =>
    window.matchMedia(`(max-width: ${isDesktopMode() ? 1100 : 700}px)`),
  )
  const [narrow, setNarrow] = useState(condition.matches)
  useEffect(() => {
    const follow = () => setNarrow(condition.matches)
    condition.addEventListener('change', follow)
    return () => condition.removeEventListener('change', follow)
  }, [condition])
  return narrow
}
