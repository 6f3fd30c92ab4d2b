import {
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type MouseEvent,
} from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../class-names.ts'
import { Icon } from '../Icon.tsx'
import { DIALOG_LEFT, DialogExitContext } from './dialog-exit.ts'

export interface ModalDialogProps extends Omit<ComponentProps<'dialog'>, 'open' | 'onClose'> {
  title: string
  /** What the title belongs to, in small type above it. */
  topic?: string
  /** The user wants to leave. The dialog stays open for as long as its owner renders it. */
  onClose: () => void
  /**
   * The owner's work is running: nothing leaves the dialog, unless the answer keeps the user waiting
   * for too long. Then its cross, Escape and every button that was given the same `onClose` do.
   */
  busy?: boolean
  /** Widest extent in pixels: 420 to confirm, 520 for a form, 640 and more to create or review. */
  width?: number
  closeLabel?: string
  headingClassName?: string
  /** Says at a glance how something ended. */
  outcome?: keyof typeof SIGNS
  /** A click beside the dialog leaves it. Not for forms whose input would be lost. */
  closeOnBackdrop?: boolean
}

const SIGNS = {
  success: { icon: 'check', look: 'bg-success-soft text-success' },
  warning: { icon: 'triangle-alert', look: 'bg-warning-soft text-warning' },
  danger: { icon: 'circle-x', look: 'bg-danger-soft text-danger' },
} as const

const PATIENCE_MS = 20_000

// A button that its own work disabled has lost the focus when the dialog with the outcome opens.
let lastFocused: EventTarget | null = null
document.addEventListener('focusin', ({ target }) => {
  lastFocused = target
})

/**
 * The base of every dialog, and the only caller of showModal. An element marked with
 * `data-autofocus` takes the focus when the dialog opens.
 */
export function ModalDialog({
  title,
  topic,
  onClose,
  busy = false,
  width = 520,
  closeLabel = '关闭提示',
  outcome,
  closeOnBackdrop = false,
  className,
  headingClassName,
  style,
  children,
  ...props
}: ModalDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  const pressedOutside = useRef(false)
  const isOverdue = useOverdue(busy)
  const isHeld = busy && !isOverdue
  const [opener] = useState(() => lastFocused)
  const titleId = useId()
  const leave = () => {
    if (isOverdue) dialog.current?.dispatchEvent(new Event(DIALOG_LEFT))
    onClose()
  }

  useLayoutEffect(() => {
    const element = dialog.current!
    // React only calls focus() for its autoFocus, which does nothing while the dialog is closed.
    element.querySelector('[data-autofocus]')?.setAttribute('autofocus', '')
    element.showModal()
    // Whoever types an amount means that amount, not digits behind the suggested one.
    const field = document.activeElement
    if (field instanceof HTMLInputElement && field.type === 'number') field.select()
    return () => {
      element.close()
      // Its owner may have disabled the opener meanwhile, and only now enables it again. Where another
      // dialog still covers the opener, it takes no focus.
      queueMicrotask(() => {
        if (!element.open && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
      })
    }
  }, [opener])

  return createPortal(
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions, jsx-a11y/click-events-have-key-events -- Escape leaves it by keyboard
    <dialog
      ref={dialog}
      className={classNames('vyr-feedback-dialog', className)}
      style={{ maxWidth: `min(${width}px, 100vw - 32px)`, ...style }}
      aria-labelledby={titleId}
      // Not by `closedby`: it would also take the second click of the double click that has opened the
      // dialog. A press that begins inside is a selection, wherever it ends.
      onPointerDown={(event) => (pressedOutside.current = isOutside(event))}
      // It would take the focus, and the Enter that closes a notice would meet nothing.
      onMouseDown={(event) => {
        if (isOutside(event)) event.preventDefault()
      }}
      onClick={(event) => {
        const isMeant = pressedOutside.current && isOutside(event) && event.detail < 2
        if (closeOnBackdrop && isMeant && !isHeld) leave()
      }}
      onCancel={(event) => {
        // A file field inside the dialog also reports a cancelled choice by this event.
        if (event.target !== event.currentTarget) return
        event.preventDefault()
        if (!isHeld) leave()
      }}
      onClose={(event) => {
        // The browser lets a page refuse only one Escape in a row and closes at the second.
        if (event.target === event.currentTarget) event.currentTarget.showModal()
      }}
      {...props}
    >
      <div className={classNames('vyr-feedback-heading', headingClassName)}>
        {outcome && (
          <span className={`vyr-feedback-sign ${SIGNS[outcome].look}`}>
            <Icon name={SIGNS[outcome].icon} size={18} />
          </span>
        )}
        <div>
          {topic && <p>{topic}</p>}
          <h2 id={titleId}>{title}</h2>
        </div>
        <button
          type="button"
          className="vyr-feedback-close"
          aria-label={closeLabel}
          disabled={isHeld}
          onClick={leave}
        >
          <Icon name="x" size={18} />
        </button>
      </div>
      <div className="vyr-feedback-content">
        {isOverdue && (
          <p className="cap muted" role="status">
            服务还没有答复。可以先关闭这里，稍后核对结果
          </p>
        )}
        <DialogExitContext value={isOverdue ? { onClose, leave } : undefined}>
          {children}
        </DialogExitContext>
      </div>
    </dialog>,
    document.body,
  )
}

/** Whether the work has kept its user waiting for so long that they may leave it. */
function useOverdue(busy: boolean): boolean {
  const [isOverdue, setOverdue] = useState(false)
  useEffect(() => {
    if (!busy) return
    const timer = setTimeout(() => setOverdue(true), PATIENCE_MS)
    return () => {
      clearTimeout(timer)
      setOverdue(false)
    }
  }, [busy])
  return isOverdue
}

/** On the backdrop, which belongs to the dialog element itself. */
function isOutside({ target, currentTarget, clientX, clientY }: MouseEvent<HTMLElement>): boolean {
  if (target !== currentTarget) return false
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
  return clientX < left || clientX > right || clientY < top || clientY > bottom
}
