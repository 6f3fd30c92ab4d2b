import { useCallback, useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { Button } from '../controls/Button.tsx'
import { ModalDialog } from './ModalDialog.tsx'

export interface ConfirmRequest {
  title?: string
  message: string
  /** Repeats the verb of the title. */
  confirmLabel?: string
  cancelLabel?: string
  /** Confirming destroys something. */
  danger?: boolean
}

interface ConfirmDialogProps extends ConfirmRequest {
  onConfirm: () => void
  onCancel: () => void
}

export function ConfirmDialog({
  title = '请确认',
  message,
  confirmLabel = '确定',
  cancelLabel = '取消',
  danger = false,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const preferred = useRef<HTMLButtonElement>(null)

  // Also when a new question replaces the one shown: Enter must not answer it by the old choice.
  // oxlint-disable-next-line react/exhaustive-effect-dependencies
  useLayoutEffect(() => preferred.current?.focus(), [title, message, danger])

  return (
    <ModalDialog title={title} width={420} onClose={onCancel}>
      <p className="vyr-feedback-message">{message}</p>
      <div className="vyr-feedback-actions">
        <Button ref={danger ? preferred : undefined} onClick={onCancel}>
          {cancelLabel}
        </Button>
        <Button
          ref={danger ? undefined : preferred}
          data-answer
          kind={danger ? 'danger' : 'primary'}
          onClick={onConfirm}
        >
          {confirmLabel}
        </Button>
      </div>
    </ModalDialog>
  )
}

interface Confirmer {
  /**
   * Answers true when the user confirmed, and false otherwise: also when a newer question took its
   * place or the page was left. Callers that wait must look at their own state again afterwards.
   */
  confirm: (request: ConfirmRequest | string) => Promise<boolean>
  /** Belongs anywhere in the page's output. */
  dialog: ReactNode
}

/** Asks before something is destroyed, spent or can't be taken back. */
export function useConfirm(): Confirmer {
  const [request, setRequest] = useState<ConfirmRequest>()
  const pending = useRef<(answer: boolean) => void>(undefined)
  const left = useRef(false)

  const settle = useCallback((answer: boolean) => {
    pending.current?.(answer)
    pending.current = undefined
    setRequest(undefined)
  }, [])

  const confirm = useCallback((question: ConfirmRequest | string) => {
    // Nobody would see the question, and its caller would wait for ever.
    if (left.current) return Promise.resolve(false)
    pending.current?.(false)
    setRequest(typeof question === 'string' ? { message: question } : question)
    return new Promise<boolean>((resolve) => {
      pending.current = resolve
    })
  }, [])

  useEffect(() => {
    left.current = false
    return () => {
      left.current = true
      pending.current?.(false)
      pending.current = undefined
    }
  }, [])

  return {
    confirm,
    dialog: request && (
      <ConfirmDialog {...request} onConfirm={() => settle(true)} onCancel={() => settle(false)} />
    ),
  }
}
