import { useParams } from 'react-router'
import { MEDIA_CATEGORIES } from '../../contracts/official-media/labels.ts'
import { keyOf } from '../../contracts/readers.ts'
import { MediaOrderList } from './orders/MediaOrderList.tsx'
import { PlacementWorkspace } from './placement/PlacementWorkspace.tsx'

export function OfficialMediaPlacement({ view }: { view?: 'progress' }) {
  const { category: named } = useParams()
  if (view === 'progress') return <MediaOrderList />
  const category = keyOf(MEDIA_CATEGORIES)(named) ? named : 'news'
  // An order holds media of one category, so each begins with an empty cart.
  return <PlacementWorkspace key={category} category={category} />
}
