import { Link, NavLink, useNavigate } from 'react-router'
import {
  landingRoute,
  userDisplayName,
  type UserRecord,
} from '../../contracts/accounts/user-record.ts'
import {
  clearSession,
  dropOperatorSession,
  readOperatorSession,
  restoreOperatorSession,
} from '../../session/session-store.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { classNames } from '../../ui/class-names.ts'
import { Icon } from '../../ui/Icon.tsx'
import { endImpersonation } from '../sign-in/end-impersonation.ts'
import { PageOutlet } from '../routing/PageOutlet.tsx'
import { useStudioBrand } from './studio-brand.ts'
import { StudioBrand } from './StudioBrand.tsx'
import { ThemeButton } from '../branding/ThemeButton.tsx'
import { type Action, TOUCHES_NOTHING, useAction } from '../../ui/hooks/use-action.ts'

const PAGES = [
  { to: '/studio', name: '图文创作', icon: 'image' },
  { to: '/studio/works', name: '我的作品', icon: 'layers' },
] as const

export function StudioWorkspace({ user }: { user: UserRecord }) {
  const brand = useStudioBrand()
  const { signingOut, signOut } = useStudioSignOut()
  const name = userDisplayName(user)
  return (
    <div className="studio-shell">
      <header className="studio-header">
        <div className="studio-header-inner">
          <Link to="/studio">
            <StudioBrand logoUrl={brand.logoUrl} name={brand.name} />
          </Link>
          <nav className="studio-nav" aria-label="创作台导航">
            {PAGES.map((page) => (
              <NavLink
                key={page.to}
                to={page.to}
                end={page.to === '/studio'}
                className={({ isActive }) => classNames('studio-nav-link', isActive && 'is-active')}
              >
                <Icon name={page.icon} />
                {page.name}
              </NavLink>
            ))}
          </nav>
          <div className="studio-actions">
            <ThemeButton short className="studio-icon-btn" />
            <span className="studio-user-chip" title={name}>
              <Icon name="user" />
              <span className="truncate">{name}</span>
            </span>
            <Button
              kind="quiet"
              className="studio-icon-btn studio-icon-btn-danger"
              icon="log-out"
              disabled={signingOut}
              onClick={signOut}
            >
              退出
            </Button>
          </div>
        </div>
      </header>
      <main className="studio-main">
        <PageOutlet />
      </main>
    </div>
  )
}

function useStudioSignOut() {
  const navigate = useNavigate()
  const { busy, run } = useAction(TOUCHES_NOTHING)

  const leave = async () => {
    dropOperatorSession()
    clearSession()
    await navigate('/studio', { replace: true })
  }

  const leaveBoth: Action = async (step) => {
    if (await step(endImpersonation)) return leave()
    const operator = restoreOperatorSession()
    if (operator) location.assign(landingRoute(operator.role))
  }

  return {
    signingOut: busy,
    signOut: () => void run('退出失败', readOperatorSession() ? leaveBoth : leave),
  }
}
