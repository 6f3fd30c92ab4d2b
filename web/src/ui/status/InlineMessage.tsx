import { FeedbackDialog } from '../dialogs/FeedbackDialog.tsx'
import { Icon } from '../Icon.tsx'

interface InlineMessageProps {
  text: string
  ok: boolean
  /** With it the message is a dialog, and its owner clears the text when it is closed. */
  onDismiss?: () => void
}

/** The outcome of an action, shown where the action was. */
export function InlineMessage({ text, ok, onDismiss }: InlineMessageProps) {
  if (!text) return null
  if (onDismiss) return <FeedbackDialog text={text} ok={ok} onClose={onDismiss} />
  return (
    <p className={ok ? 'ok' : 'err'} role={ok ? 'status' : 'alert'}>
      <Icon name={ok ? 'circle-check' : 'circle-x'} /> {text}
    </p>
  )
}
