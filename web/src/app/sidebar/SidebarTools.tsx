import { Link } from 'react-router'
import type { Role } from '../../contracts/accounts/user-record.ts'
import { Icon, type IconName } from '../../ui/Icon.tsx'
import { useTheme } from '../../ui/theme.tsx'

export interface SidebarToolsProps {
  role: Role
  collapsed: boolean
  onSignOut: () => void
  onCollapse?: () => void
}

export function SidebarTools({ role, collapsed, onSignOut, onCollapse }: SidebarToolsProps) {
  const { theme, toggleTheme } = useTheme()
  const hasGuide = role === 'user' || role === 'client'

  const tool = (icon: IconName, name: string, shortName: string) => ({
    title: name,
    'aria-label': name,
    children: (
      <>
        <Icon name={icon} size={18} />
        {/* With the guide four tools share the row, and whole names don't fit. */}
        {!collapsed && (hasGuide ? shortName : name)}
      </>
    ),
  })
  const themeTool =
    theme === 'dark'
      ? tool('theme-sun', '浅色模式', '浅色')
      : tool('theme-moon', '深色模式', '深色')
  const collapseTool = collapsed
    ? tool('panel-left-open', '展开侧栏', '展开')
    : tool('panel-left-close', '收起侧栏', '收起')

  return (
    <div className="vyr-side-tools" role="group" aria-label="侧栏工具">
      {hasGuide && <Link to="/guide" {...tool('book-open', '使用教程', '教程')} />}
      <button type="button" onClick={toggleTheme} {...themeTool} />
      <button type="button" onClick={onSignOut} {...tool('log-out', '退出登录', '退出')} />
      {onCollapse && <button type="button" onClick={onCollapse} {...collapseTool} />}
    </div>
  )
}
