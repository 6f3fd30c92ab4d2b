import { Button } from '../controls/Button.tsx'
import { EmptyState } from './EmptyState.tsx'

interface LoadFailureProps {
  text: string
  onRetry: () => void
  retryLabel?: string
}

/** Stands in place of a list that couldn't be loaded. */
export function LoadFailure({ text, onRetry, retryLabel = '重新加载' }: LoadFailureProps) {
  return (
    <EmptyState failed text={<span role="alert">{text}</span>}>
      <Button icon="refresh-cw" onClick={onRetry}>
        {retryLabel}
      </Button>
    </EmptyState>
  )
}
