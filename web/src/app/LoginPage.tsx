/*
 * Signs a user in with name and password and leads on to a page that the account may open.
 * `submit` runs the sign-in and the navigation as one action of `useAction`, whose `busy` and
 * `error` feed the button and the message. The user that `signIn` returns and the path left in the
 * router's state together decide the destination. The desktop bridge is optional: without it
 * `signIn` gets no login bridge and the update entry isn't shown.
 */
import { useState, type FormEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { isRecord } from '#bridge/shapes.ts'
import { landingRoute, type UserRecord } from '../contracts/user-record.ts'
import { desktopBridge } from '../desktop/bridge.ts'
import { UpdateEntry } from '../desktop/UpdateEntry.tsx'
import { detectRuntime } from '../session/runtime-mode.ts'
import { Button } from '../ui/Button.tsx'
import { InlineMessage } from '../ui/InlineMessage.tsx'
import { useTheme } from '../ui/theme.tsx'
import { canOpenPage } from './access.ts'
import { BrandLogo } from './BrandLogo.tsx'
import { focusOnMount } from './focus-on-mount.ts'
import { PasswordField } from './PasswordField.tsx'
import { usePlatformBrand } from './platform-brand-store.ts'
import { signIn } from './sign-in.ts'
import { useAction } from './use-action.ts'
import './login.css'

export function LoginPage() {
  const brand = usePlatformBrand()
  const navigate = useNavigate()
  const { state } = useLocation()
  const { mode } = detectRuntime()
  const bridge = desktopBridge()
  const { busy, error, run } = useAction()
  const [username, setUsername] = useState('')
  const [password, setPassword] = useState('')

  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would reload the page and lose the
    // typed state.
    event.preventDefault()
    void run('登录失败', async () => {
      const user = await signIn({ username, password }, mode, bridge?.login)
      // Needs the user from the line before, so a rejected sign-in never navigates. With
      // `replace`, Back doesn't return to the sign-in form.
      await navigate(destination(state, user), { replace: true })
    })
  }

  return (
    <div className="vyr-login">
      <ThemeSwitch />
      <main className="login-card">
        <Ripple />
        <header>
          <BrandLogo logoUrl={brand.logoUrl} />
          <h1>{brand.name}</h1>
          <p>使用同一账号登录网页端与客户端</p>
        </header>
        <form onSubmit={submit}>
          <div className="vyr-field">
            <label htmlFor="login-user">用户名/手机号</label>
            <input
              id="login-user"
              className="vyr-control is-l"
              placeholder="请输入用户名或手机号"
              autoComplete="username"
              required
              ref={focusOnMount}
              value={username}
              onChange={(event) => setUsername(event.target.value)}
            />
          </div>
          <PasswordField value={password} onChange={setPassword} />
          <InlineMessage text={error} ok={false} />
          <Button type="submit" kind="primary" large busy={busy}>
            {busy ? '登录中…' : '登录'}
          </Button>
        </form>
        {bridge?.updates && <UpdateEntry />}
      </main>
    </div>
  )
}

/** Back to the page that was asked for before signing in, if this account may open it. */
function destination(state: unknown, user: UserRecord): string {
  // Router state can hold anything or nothing, so its shape is checked first. Anything but a
  // string counts as no path.
  const from = isRecord(state) && typeof state.from === 'string' ? state.from : ''
  // With `from` as "/settings" the user returns there if `canOpenPage` agrees, else goes to the
  // role's landing page. "/login" is left out because it would lead back to this form.
  return from && from !== '/login' && canOpenPage(from, user) ? from : landingRoute(user.role)
}

function ThemeSwitch() {
  const { theme, toggleTheme } = useTheme()
  // Names the theme that a click switches to: in the dark theme the button offers the light one,
  // with the sun.
  const next = theme === 'dark' ? '浅色模式' : '深色模式'
  return (
    <Button
      kind="quiet"
      className="vyr-login-theme"
      icon={theme === 'dark' ? 'theme-sun' : 'theme-moon'}
      aria-label={`切换${next}`}
      onClick={toggleTheme}
    >
      {next}
    </Button>
  )
}

/** Rings that spread from the brand's mark. */
function Ripple() {
  return (
    <div className="vyr-login-ripple" aria-hidden="true">
      {RINGS.map((diameter) => (
        <i key={diameter} style={{ width: diameter, height: diameter }} />
      ))}
    </div>
  )
}

/**
 * Diameters in pixels, since React adds the unit to plain numbers. They also serve as keys, so no
 * value may appear twice.
 */
const RINGS = [112, 200, 316, 456, 620, 808, 1020, 1256, 1490]
