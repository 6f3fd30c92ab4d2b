import { classNames } from '../class-names.ts'
import { Button } from '../controls/Button.tsx'
import { FeedbackDialog } from '../dialogs/FeedbackDialog.tsx'
import type { ActionMessage } from '../hooks/use-action.ts'
import { Icon } from '../Icon.tsx'

interface InlineMessageProps extends ActionMessage {
  /** With it the message is a dialog, and its owner clears the text when it is closed. */
  onDismiss?: () => void
}

/** The outcome of an action, shown where the action was. */
export function InlineMessage({ text, ok, open, onReadAgain, onDismiss }: InlineMessageProps) {
  if (!text) return null
  if (onDismiss) {
    return <FeedbackDialog text={text} ok={ok} open={open} onClose={onDismiss} />
  }
  return (
    <p
      className={classNames(ok ? 'ok' : 'err', open && 'text-warning')}
      role={ok ? 'status' : 'alert'}
    >
      <Icon name={ok ? 'circle-check' : open ? 'triangle-alert' : 'circle-x'} /> {text}
      {onReadAgain && (
        <Button small icon="refresh-cw" onClick={onReadAgain}>
          重新读取
        </Button>
      )}
    </p>
  )
}
