import { useParams } from 'react-router'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { PublishingPlansPage } from './plans/PublishingPlansPage.tsx'
import { categoryOf } from './workspace/categories.ts'
import { PublishingWorkspace } from './workspace/PublishingWorkspace.tsx'
import './publishing.css'

export function PublishingPage() {
  const { cat } = useParams()
  // No selection, form or open dialog may pass from one user to the next.
  const identity = useSessionIdentity()
  if (cat === 'plans') return <PublishingPlansPage key={identity} />
  return <PublishingWorkspace key={identity} category={categoryOf(cat)} />
}
