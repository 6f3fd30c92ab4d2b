import { Link } from 'react-router'
import type { Resource } from '../../../../ui/hooks/use-resource.ts'
import { Card } from '../../../../ui/layout/Card.tsx'
import { ListSkeleton } from '../../../../ui/lists/ListSkeleton.tsx'
import { LoadFailure } from '../../../../ui/status/LoadFailure.tsx'

interface MissingReportProps {
  reading: Pick<Resource<unknown>, 'loading' | 'error' | 'reload'>
  loadingText: string
  listPath: string
  backText: string
}

/** Stands in place of a report until it is read, or when it can't be. */
export function MissingReport({ reading, loadingText, listPath, backText }: MissingReportProps) {
  if (reading.loading) {
    return (
      <Card>
        <ListSkeleton count={6} label={loadingText} />
      </Card>
    )
  }
  return (
    <Card>
      <LoadFailure text={reading.error} retryLabel="重试" onRetry={reading.reload} />
      <p className="-mt-8 pb-12 text-center">
        <Link to={listPath}>{backText}</Link>
      </p>
    </Card>
  )
}
