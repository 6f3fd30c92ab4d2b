import type { UserRecord } from '../../contracts/accounts/user-record.ts'
import { UpdateEntry } from '../../features/updates/UpdateEntry.tsx'
import { BrandLogo } from '../branding/BrandLogo.tsx'
import { usePlatformBrand } from '../../features/platform-brand/platform-brand-store.ts'
import { SidebarFooter } from './SidebarFooter.tsx'
import { SidebarMenu } from './SidebarMenu.tsx'

export interface SidebarProps {
  user: UserRecord
  collapsed: boolean
  /** Missing while the window is too narrow for another choice. */
  onCollapse?: () => void
}

export function Sidebar({ user, collapsed, onCollapse }: SidebarProps) {
  const brand = usePlatformBrand()
  return (
    <aside className="vyr-side">
      <div className="vyr-side-brand">
        <BrandLogo logoUrl={brand.logoUrl} alt={collapsed ? brand.name : ''} />
        {!collapsed && <span className="truncate">{brand.name}</span>}
      </div>
      <SidebarMenu user={user} collapsed={collapsed} brandMark={brand.brandMark} />
      <UpdateEntry collapsed={collapsed} />
      <SidebarFooter user={user} collapsed={collapsed} onCollapse={onCollapse} />
    </aside>
  )
}
