import { Link } from 'react-router'
import { MEDIA_CATEGORIES, type MediaCategory } from '../../../contracts/official-media/labels.ts'
import { Icon } from '../../../ui/Icon.tsx'

export type PlacementStep = 'media' | 'article'

const CATEGORY_ICONS = [
  ['news', 'newspaper'],
  ['wemedia', 'radio'],
  ['overseas', 'tv'],
] as const

interface PlacementNavigationProps {
  category: MediaCategory
  current: PlacementStep | 'quote'
  canChooseArticle: boolean
  onStep: (step: PlacementStep) => void
}

/** The categories at the left, the three steps at the right. */
export function PlacementNavigation(props: PlacementNavigationProps) {
  const { category, current, canChooseArticle, onStep } = props
  const mark = (step: typeof current) => (step === current ? 'step' : undefined)
  return (
    <div className="flex flex-wrap items-stretch">
      <nav className="vyr-tabs flex-auto pr-6" aria-label="媒体分类">
        {CATEGORY_ICONS.map(([key, icon]) => (
          <Link
            key={key}
            to={`/official-media/${key}`}
            aria-current={key === category ? 'page' : undefined}
          >
            <Icon name={icon} /> {MEDIA_CATEGORIES[key].label}
          </Link>
        ))}
      </nav>
      <ol className="vyr-steps items-center border-b border-line" aria-label="投稿步骤">
        <li aria-current={mark('media')}>
          <button type="button" className="flex items-center gap-2" onClick={() => onStep('media')}>
            <i>1</i> 选媒体
          </button>
        </li>
        <li aria-current={mark('article')}>
          <button
            type="button"
            className="flex items-center gap-2"
            disabled={!canChooseArticle}
            onClick={() => onStep('article')}
          >
            <i>2</i> 选稿件
          </button>
        </li>
        <li aria-current={mark('quote')}>
          <i>3</i> 核对报价
        </li>
      </ol>
    </div>
  )
}
