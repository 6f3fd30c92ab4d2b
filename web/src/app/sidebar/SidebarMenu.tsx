import { Fragment, useEffect, useRef, useState, type ReactNode } from 'react'
import { useLocation } from 'react-router'
import type { Role, UserRecord } from '../../contracts/accounts/user-record.ts'
import { isDesktopMode } from '../../session/runtime-mode.ts'
import { isInMenuArea } from '../routing/access.ts'
import { AlbumCategoryNav } from './AlbumCategoryNav.tsx'
import { menuIcon, menuLabel, roleMenu, type MenuEntry } from '../routing/menus.ts'
import { SidebarEntry } from './SidebarEntry.tsx'
import { subNavigation } from '../routing/sub-navigation.ts'
import { SubNavigation } from './SubNavigation.tsx'

export interface SidebarMenuProps {
  user: UserRecord
  collapsed: boolean
  brandMark: string
}

export function SidebarMenu({ user, collapsed, brandMark }: SidebarMenuProps) {
  const { role } = user
  const { pathname } = useLocation()
  const entries = shownEntries(user)

  const [unfolded, setUnfolded] = useState<Partial<Record<string, boolean>>>({})
  const [lastPath, setLastPath] = useState('')
  if (lastPath !== pathname) {
    // Coming to a page unfolds its entry, even one that was folded by hand; others stay as they are.
    setLastPath(pathname)
    const current = entries.find(({ to }) => isInMenuArea(role, to, pathname))
    if (current) setUnfolded({ ...unfolded, [current.to]: true })
  }

  const nav = useRef<HTMLElement>(null)
  useEffect(() => {
    if (collapsed) nav.current?.scrollTo(0, 0)
  }, [collapsed])
  useEffect(() => {
    // The menu is longer than most windows, and pages are also reached by other ways.
    // Its room shrinks when the wallets arrive in the foot; the observer also reports once at the start.
    const room = new ResizeObserver(() => {
      const current = nav.current?.querySelectorAll('[aria-current]')
      current?.item(current.length - 1)?.scrollIntoView({ block: 'nearest' })
    })
    if (nav.current) room.observe(nav.current)
    return () => room.disconnect()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies
  }, [pathname])

  return (
    <nav ref={nav} aria-label="主导航">
      {entries.map((entry, index) => {
        const { to, section } = entry
        const active = isInMenuArea(role, to, pathname)
        return (
          <Fragment key={to}>
            {section &&
              section !== entries[index - 1]?.section &&
              (collapsed ? index > 0 && <hr /> : <p className="vyr-side-head">{section}</p>)}
            <SidebarEntry
              to={to}
              label={menuLabel(entry, role, brandMark)}
              icon={menuIcon(role, to)}
              active={active}
              collapsed={collapsed}
              unfolded={unfolded[to] ?? active}
              onUnfold={(open) => setUnfolded({ ...unfolded, [to]: open })}
            >
              {pagesBelow(role, to)}
            </SidebarEntry>
          </Fragment>
        )
      })}
    </nav>
  )
}

function shownEntries(user: UserRecord): MenuEntry[] {
  const entries = roleMenu(user.role, user.officialMediaEnabled, user)
  // A client's operations are recorded in desktop mode only. The page itself stays open elsewhere.
  const hidesOperations = user.role === 'client' && !isDesktopMode()
  return hidesOperations ? entries.filter(({ to }) => to !== '/operation-logs') : entries
}

function pagesBelow(role: Role, to: string): ReactNode {
  if (to === '/enterprise-album') return <AlbumCategoryNav />
  const entries = subNavigation(role, to)
  return entries.length > 0 && <SubNavigation entries={entries} />
}
