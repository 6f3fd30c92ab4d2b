import type { ComponentProps } from 'react'
import { classNames } from '../class-names.ts'
import { Ring } from '../controls/Button.tsx'
import { Icon, type IconName } from '../Icon.tsx'

/**
 * What a state means to the user: the console is at work; done; waits for you; failed; goes on
 * elsewhere; nothing to do.
 */
export type Tone = 'running' | 'success' | 'warning' | 'danger' | 'info' | 'neutral'

const TONE_ICONS: Record<Exclude<Tone, 'running'>, IconName> = {
  success: 'check',
  warning: 'triangle-alert',
  danger: 'x',
  info: 'hourglass',
  neutral: 'minus',
}

interface ChipProps extends ComponentProps<'span'> {
  /** Brings the colour and its sign. Without a tone the chip is a plain label. */
  tone?: Tone
  /** In place of the tone's own sign. */
  icon?: IconName
  /** Without a ground: "text" for plain facts, "bare" for the normal state in a list. */
  look?: 'text' | 'bare'
}

export function Chip({ tone, icon, look, className, children, ...props }: ChipProps) {
  return (
    <span
      className={classNames('vyr-chip', tone && `is-${tone}`, look && `is-${look}`, className)}
      {...props}
    >
      <ToneSign tone={tone} icon={icon} />
      {children}
    </span>
  )
}

function ToneSign({ tone, icon }: Pick<ChipProps, 'tone' | 'icon'>) {
  if (tone === 'running' && !icon) return <Ring />
  const name = icon ?? (tone && tone !== 'running' ? TONE_ICONS[tone] : undefined)
  return name && <Icon name={name} size={14} />
}
