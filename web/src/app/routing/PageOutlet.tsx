import { Suspense } from 'react'
import { Outlet } from 'react-router'
import { PageFailureBoundary } from './PageFailureBoundary.tsx'
import { ContentLoading } from './PageLoading.tsx'

/** Where a frame shows the page of the current route. */
export function PageOutlet() {
  return (
    <PageFailureBoundary>
      <Suspense fallback={<ContentLoading />}>
        <Outlet />
      </Suspense>
    </PageFailureBoundary>
  )
}
