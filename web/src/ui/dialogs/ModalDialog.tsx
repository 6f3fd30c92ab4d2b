import { useId, useLayoutEffect, useRef, useState, type ComponentProps } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../class-names.ts'
import { Icon } from '../Icon.tsx'

export interface ModalDialogProps extends Omit<ComponentProps<'dialog'>, 'open' | 'onClose'> {
  title: string
  /** What the title belongs to, in small type above it. */
  topic?: string
  /** The user wants to leave. The dialog stays open for as long as its owner renders it. */
  onClose: () => void
  /** The owner's work is running: neither Escape nor the close button leave the dialog. */
  busy?: boolean
  /** Widest extent in pixels: 420 to confirm, 520 for a form, 640 and more to create or review. */
  width?: number
  closeLabel?: string
  headingClassName?: string
  /** Says at a glance how something ended. */
  outcome?: 'success' | 'danger'
  /** A click beside the dialog leaves it. Not for forms whose input would be lost. */
  closeOnBackdrop?: boolean
}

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
  const [opener] = useState(() => lastFocused)
  const titleId = useId()

  useLayoutEffect(() => {
    const element = dialog.current!
    // React only calls focus() for its autoFocus, which does nothing while the dialog is closed.
    element.querySelector('[data-autofocus]')?.setAttribute('autofocus', '')
    element.showModal()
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
    <dialog
      ref={dialog}
      className={classNames('vyr-feedback-dialog', className)}
      style={{ maxWidth: `min(${width}px, 100vw - 32px)`, ...style }}
      aria-labelledby={titleId}
      // The browser then reports such a click as it does Escape.
      closedby={closeOnBackdrop ? 'any' : undefined}
      onCancel={(event) => {
        // A file field inside the dialog also reports a cancelled choice by this event.
        if (event.target !== event.currentTarget) return
        event.preventDefault()
        if (!busy) onClose()
      }}
      onClose={(event) => {
        // The browser lets a page refuse only one Escape in a row and closes at the second.
        if (event.target === event.currentTarget) event.currentTarget.showModal()
      }}
      {...props}
    >
      <div className={classNames('vyr-feedback-heading', headingClassName)}>
        {outcome && (
          <span className={`vyr-feedback-sign is-${outcome}`}>
            <Icon name={outcome === 'success' ? 'check' : 'circle-x'} size={18} />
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
          disabled={busy}
          onClick={onClose}
        >
          <Icon name="x" size={18} />
        </button>
      </div>
      <div className="vyr-feedback-content">{children}</div>
    </dialog>,
    document.body,
  )
}
