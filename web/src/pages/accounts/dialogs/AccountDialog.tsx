import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import type { Step } from '../../../session/session-scope.ts'
import { useAction, type Touched } from '../../../ui/hooks/use-action.ts'
import type { IconName } from '../../../ui/Icon.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'

export interface DialogEnds {
  /** What the dialog's write changes. */
  touches: readonly Touched[]
  onClose: () => void
  /** The write went through. The page closes the dialog and reads what has changed. */
  onDone: () => void
}

const DOUBTS = {
  same: '再次确认同样的内容，只会核对此前没有答复的那一笔，不会重复执行。',
  other: '此前有一笔没有收到答复。请先核对当前余额，再决定是否提交现在这一笔。',
}

interface AccountDialogProps<Reply> extends Omit<DialogEnds, 'onDone'> {
  title: string
  width?: number
  /** Checks the form and sends it. What it throws is shown, and the form stays as it was typed. */
  send: (step: Step) => Promise<Reply>
  /** Money was sent before and never answered. Sending the same again is the way to find out. */
  doubt?: keyof typeof DOUBTS
  failure: string
  button: { label: string; running: string; icon?: IconName; danger?: boolean; disabled?: boolean }
  onDone: (reply: Reply) => void
  children: ReactNode
}

/**
 * A dialog that makes one write. While that runs it can't be changed, sent again or left. When no answer
 * came it can only be sent again as it was, until what it touches has been read.
 */
export function AccountDialog<Reply>(props: AccountDialogProps<Reply>) {
  const { title, width, touches, send, doubt, failure, button, onClose, onDone, children } = props
  const { run, busy, locked, message } = useAction(touches)
  const submit = () => run(failure, async (step) => onDone(await send(step)))

  return (
    <ModalDialog
      title={title}
      width={width}
      busy={busy}
      closeLabel="关闭"
      closeOnBackdrop
      onClose={onClose}
    >
      <form
        className="contents"
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          void submit()
        }}
      >
        <fieldset className="grid min-w-0 grid-cols-1 gap-4" disabled={busy || locked}>
          {children}
        </fieldset>
        {doubt && !busy && <Note tone="warning">{DOUBTS[doubt]}</Note>}
        <div className="vyr-feedback-actions">
          {/* With the buttons, so that a long form can't scroll its failure out of sight. */}
          <div className="w-full empty:hidden">
            <InlineMessage {...message} />
          </div>
          <Button data-autofocus disabled={busy} onClick={onClose}>
            取消
          </Button>
          <Button
            type="submit"
            kind={button.danger ? 'danger' : 'primary'}
            icon={button.icon}
            busy={busy}
            disabled={button.disabled && doubt !== 'same'}
          >
            {busy ? button.running : button.label}
          </Button>
        </div>
      </form>
    </ModalDialog>
  )
}
