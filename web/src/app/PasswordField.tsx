/*
 * Shows a password input whose text belongs to the parent, while this component keeps only whether
 * it is readable. The eye button switches the input's type and leaves the value alone. The label
 * finds the input by a fixed id, so a page can hold just one such field.
 */
import { useState } from 'react'
import { Icon } from '../ui/Icon.tsx'

export interface PasswordFieldProps {
  value: string
  onChange: (password: string) => void
}

export function PasswordField({ value, onChange }: PasswordFieldProps) {
  // Starts hidden again at every mount.
  const [shown, setShown] = useState(false)
  return (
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
          value={value}
          onChange={(event) => onChange(event.target.value)}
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
  )
}
