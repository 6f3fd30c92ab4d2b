import type { ComponentProps } from 'react'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { loginBadge, type LoginAction } from './engine-logins.ts'

interface EngineLoginCardProps extends ComponentProps<'div'> {
  name: string
  login: EngineLoginSnapshot | undefined
  /** Until then nothing is said of the login. */
  isRead: boolean
  disabled: boolean
  /** Its own check is running. */
  checking: boolean
  onAction: (action: LoginAction) => void
}

/** One engine's login on this computer, as a cell of `EngineLoginGrid`. */
export function EngineLoginCard({
  name,
  login,
  isRead,
  disabled,
  checking,
  onAction,
  children,
  ...props
}: EngineLoginCardProps) {
  const { label, tone } = loginBadge(login)
  const isReady = login?.status === 'ready'
  const hasWindow = isReady || login?.status === 'saved' || login?.canFocus || login?.savedAt
  return (
    <div
      className="flex min-w-0 flex-col gap-0.5 py-3 pr-3 pl-5 wrap-anywhere"
      role="group"
      aria-label={name}
      {...props}
    >
      <div className="flex items-center justify-between gap-2">
        <b>{name}</b>
        {isRead && (
          <Chip tone={tone} look={isReady ? 'bare' : undefined}>
            {label}
          </Chip>
        )}
      </div>
      <p className={classNames('dense', isReady ? 'text-success' : 'soft')}>
        {isRead ? login?.message || '需要登录' : '正在读取登录状态…'}
      </p>
      {isRead && children}
      <fieldset
        className="vyr-row-actions mt-auto flex-wrap justify-start gap-y-1 pt-2"
        disabled={disabled}
      >
        {login?.canConfirm && (
          <Button small soft className="w-full" kind="primary" onClick={() => onAction('confirm')}>
            完成登录
          </Button>
        )}
        <Button small onClick={() => onAction('login')}>
          {hasWindow ? '打开窗口' : '登录'}
        </Button>
        <Button small kind="quiet" aria-label={`刷新${name}状态`} onClick={() => onAction('check')}>
          {checking ? '检测中…' : '刷新'}
        </Button>
        <Button small soft kind="danger" onClick={() => onAction('clear')}>
          清除
        </Button>
      </fieldset>
    </div>
  )
}

export function EngineLoginGrid(props: ComponentProps<'div'>) {
  return <div className="vyr-figures grid-cols-[repeat(auto-fit,minmax(200px,1fr))]" {...props} />
}
