import { useId, useRef, useState, type KeyboardEvent } from 'react'
import { focusNeighbour } from '../focus/focus-neighbour.ts'
import { Icon, type IconName } from '../Icon.tsx'
import { Button, type ButtonProps } from './Button.tsx'

export interface MenuAction {
  label: string
  icon?: IconName
  /** It destroys something. */
  danger?: boolean
  disabled?: boolean
  onSelect: () => void
}

interface ActionMenuProps extends Omit<ButtonProps, 'children'> {
  label?: string
  actions: readonly MenuAction[]
}

/** Rare actions behind one button; never the action that the state of a row asks for. */
export function ActionMenu({ label = '更多', actions, ...button }: ActionMenuProps) {
  const id = useId()
  const menu = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState(false)

  const step = (direction: 1 | -1) =>
    focusNeighbour(menu.current?.querySelectorAll<HTMLElement>(':enabled') ?? [], direction)

  const handleKey = (event: KeyboardEvent) => {
    if (!open) return
    // The browser closes the menu; whatever stands around it must not close as well.
    if (event.key === 'Escape') event.stopPropagation()
    if (event.key === 'Tab') menu.current?.hidePopover()
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      step(event.key === 'ArrowDown' ? 1 : -1)
    }
  }

  const choose = ({ onSelect }: MenuAction) => {
    // Closing first brings the focus back to the button, where a dialog opened by the action finds it.
    menu.current?.hidePopover()
    onSelect()
  }

  return (
    <span role="presentation" className="inline-flex" onKeyDown={handleKey}>
      <Button kind="quiet" aria-haspopup="menu" aria-expanded={open} popoverTarget={id} {...button}>
        {label}
        <Icon name="chevron-down" size={14} />
      </Button>
      <div
        ref={menu}
        id={id}
        className="vyr-menu"
        role="menu"
        aria-label={button['aria-label'] ?? label}
        popover="auto"
        onBeforeToggle={(event) => setOpen(event.newState === 'open')}
        onToggle={({ newState, currentTarget }) => {
          if (newState === 'open' && !currentTarget.matches(':focus-within')) step(1)
        }}
      >
        {actions.map((action) => (
          <button
            key={action.label}
            type="button"
            role="menuitem"
            className={action.danger ? 'err' : undefined}
            disabled={action.disabled}
            onClick={() => choose(action)}
          >
            {action.icon && <Icon name={action.icon} />}
            {action.label}
          </button>
        ))}
      </div>
    </span>
  )
}
