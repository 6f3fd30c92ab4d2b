import { Button } from '../controls/Button.tsx'
import { Icon } from '../Icon.tsx'

interface LoadFailureProps {
  text: string
  onRetry: () => void
  retryLabel?: string
}

/** Stands in place of a list that couldn't be loaded. */
export function LoadFailure({ text, onRetry, retryLabel = '重新加载' }: LoadFailureProps) {
  return (
    <div className="vyr-empty is-failure">
      <span className="vyr-ripple">
        <Icon name="circle-x" size={24} />
      </span>
      <b role="alert">{text}</b>
      <Button icon="refresh-cw" onClick={onRetry}>
        {retryLabel}
      </Button>
    </div>
  )
}
