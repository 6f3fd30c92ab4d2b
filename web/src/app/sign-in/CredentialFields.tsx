import { useState } from 'react'
import { Icon } from '../../ui/Icon.tsx'
import { focusOnMount } from '../../ui/focus/focus-on-mount.ts'
import type { Credentials } from './sign-in.ts'
import './credential-fields.css'

interface CredentialFieldsProps {
  nameLabel: string
  value: Credentials
  onChange: (credentials: Credentials) => void
}

/** Name and password, as every sign-in form asks for them. */
export function CredentialFields({ nameLabel, value, onChange }: CredentialFieldsProps) {
  const { username, password } = value
  const [shown, setShown] = useState(false)
  return (
    <>
      <div className="vyr-field">
        <label htmlFor="login-user">{nameLabel}</label>
        <input
          id="login-user"
          className="vyr-control is-l"
          placeholder="请输入用户名或手机号"
          autoComplete="username"
          required
          ref={focusOnMount}
          value={username}
          onChange={(event) => onChange({ username: event.target.value, password })}
        />
      </div>
      <div className="vyr-field">
        <label htmlFor="login-password">密码</label>
        <div className="vyr-login-password">
          <input
            id="login-password"
            className="vyr-control is-l"
            type={shown ? 'text' : 'password'}
            placeholder="请输入密码"
            autoComplete="current-password"
            required
            value={password}
            onChange={(event) => onChange({ username, password: event.target.value })}
          />
          <button
            type="button"
            className="vyr-icon-btn"
            aria-label={shown ? '隐藏密码' : '显示密码'}
            aria-pressed={shown}
            onClick={() => setShown(!shown)}
          >
            <Icon name={shown ? 'eye-off' : 'eye'} size={18} />
          </button>
        </div>
      </div>
    </>
  )
}
