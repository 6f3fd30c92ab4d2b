import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'

interface ReadFailureProps {
  of: Pick<Resource<unknown>, 'error' | 'reload'>
  /** There is nothing that it could stand above. */
  isEmpty: boolean
}

/** Why something couldn't be read: above what the panel still shows, or in place of it. */
export function ReadFailure({ of: { error, reload }, isEmpty }: ReadFailureProps) {
  if (error && isEmpty) return <LoadFailure text={error} onRetry={reload} />
  return <InlineMessage ok={false} text={error} onReadAgain={reload} />
}
