import { Button } from './Button.tsx'
import { InlineMessage } from './InlineMessage.tsx'

interface LoadFailureProps {
  text: string
  onRetry: () => void
}

/** Stands in place of a list that couldn't be loaded. */
export function LoadFailure({ text, onRetry }: LoadFailureProps) {
  return (
    <div className="vyr-empty">
      <InlineMessage ok={false} text={text} />
      <Button icon="refresh-cw" onClick={onRetry}>
        重新加载
      </Button>
    </div>
  )
}
