import type { Resource } from '../../ui/hooks/use-resource.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { EmptyState } from '../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../ui/status/LoadFailure.tsx'

interface UnreadProps {
  resource: Pick<Resource<unknown>, 'error' | 'reload'>
  /** What is being read. */
  text: string
}

/** Stands in place of a tab whose settings haven't arrived. */
export function Unread({ resource: { error, reload }, text }: UnreadProps) {
  return (
    <Card>
      {error ? <LoadFailure text={error} onRetry={reload} /> : <EmptyState loading text={text} />}
    </Card>
  )
}
