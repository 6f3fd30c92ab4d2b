import { useContext, useState, type ComponentProps } from 'react'
import { classNames } from '../class-names.ts'
import { DialogExitContext } from '../dialogs/dialog-exit.ts'
import { Icon, type IconName } from '../Icon.tsx'
import '../one-gesture.ts'

export interface ButtonProps extends ComponentProps<'button'> {
  /** A view has one primary button; danger destroys something. */
  kind?: 'primary' | 'secondary' | 'quiet' | 'danger'
  icon?: IconName
  /** The button's work is running: it turns a ring and takes no click. Its text says what runs. */
  busy?: boolean
  small?: boolean
  large?: boolean
  /** The tone without the solid ground, for buttons that repeat in every row. */
  soft?: boolean
}

export function Button({
  kind = 'secondary',
  icon,
  busy = false,
  small = false,
  large = false,
  soft = false,
  disabled = false,
  className,
  style,
  onClick,
  children,
  ...props
}: ButtonProps) {
  // A running label may be shorter; a button that shrinks under the pointer invites a wrong click.
  const [clickedWidth, setClickedWidth] = useState(0)
  const exit = useContext(DialogExitContext)
  const leave = exit && onClick === exit.onClose ? exit.leave : undefined
  return (
    <button
      type="button"
      className={classNames(
        `vyr-btn-${kind}`,
        small && 'is-s',
        large && 'is-l',
        soft && 'is-soft',
        className,
      )}
      disabled={(disabled && !leave) || busy}
      aria-busy={busy || undefined}
      style={busy ? { minWidth: clickedWidth, ...style } : style}
      onClick={(event) => {
        setClickedWidth(event.currentTarget.offsetWidth)
        if (leave) leave()
        else onClick?.(event)
      }}
      {...props}
    >
      {busy ? <Ring /> : icon && <Icon name={icon} />}
      {children}
    </button>
  )
}

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: IconName
  /** Names the act and, in a list, its row: "编辑 示例净水". */
  label: string
  iconSize?: number
}

/** Only for acts that everybody knows by their sign: edit, delete, copy, refresh, close, expand. */
export function IconButton({ icon, label, iconSize = 16, className, ...props }: IconButtonProps) {
  return (
    <button
      type="button"
      className={classNames('vyr-icon-btn', className)}
      aria-label={label}
      title={label}
      {...props}
    >
      <Icon name={icon} size={iconSize} />
    </button>
  )
}

/** Turns while work of unknown length is running. */
export function Ring({ large = false }: { large?: boolean }) {
  return <span className={classNames('vyr-ring', large && 'is-l')} aria-hidden="true" />
}
