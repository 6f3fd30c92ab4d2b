import {
  MEDIA_CATEGORIES,
  MEDIA_ITEM_STATES,
  type MediaItemState,
} from '../../../contracts/official-media/labels.ts'
import type { MediaOrderItem } from '../../../contracts/official-media/orders.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { classNames } from '../../../ui/class-names.ts'
import type { IconName } from '../../../ui/Icon.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { categoryAccent, MediaLink, yuan } from '../media-widgets.tsx'

/** Amber, but nothing to warn of. */
const ICONS: Partial<Record<MediaItemState, IconName>> = {
  pending_review: 'clock',
  refunded: 'coins',
}

interface MediaOrderRowProps {
  item: MediaOrderItem
  onDetails: () => void
}

export function MediaOrderRow({ item, onDetails }: MediaOrderRowProps) {
  const { title, category, placement, mediaName, amount } = item
  const { progress } = MEDIA_ITEM_STATES[item.state]
  const details = (
    <button type="button" className="soft hover:underline" onClick={onDetails}>
      查看详情
    </button>
  )
  return (
    <li className="gap-y-1 max-[900px]:flex-wrap">
      <div className="grid min-w-0 flex-1 justify-items-start py-0.5 wrap-anywhere max-[900px]:basis-full">
        <button type="button" className="text-left hover:underline" onClick={onDetails}>
          <b>{title || mediaName}</b>
        </button>
        <p className="muted cap num">
          {dotted(MEDIA_CATEGORIES[category].label, placement?.label, mediaName, yuan(amount))}
        </p>
        <ItemReason item={item} />
      </div>
      <div className="w-36 flex-none">
        <ItemStateChip item={item} />
      </div>
      <div className="flex w-28 flex-none items-center gap-2" style={categoryAccent(category)}>
        <progress className="vyr-progress" aria-label="投稿进度" max={100} value={progress} />
        <span className="muted cap num w-9 flex-none text-right">{progress}%</span>
      </div>
      <div className="dense ml-auto w-20 flex-none text-right">
        <MediaLink address={item.publishedUrl} fallback={details}>
          发布链接
        </MediaLink>
      </div>
    </li>
  )
}

export function ItemStateChip({ item }: { item: MediaOrderItem }) {
  const { label, tone } = MEDIA_ITEM_STATES[item.state]
  return (
    <Chip tone={tone} icon={ICONS[item.state]}>
      {item.delivery?.label ?? (item.statusLabel || label)}
    </Chip>
  )
}

export function ItemReason({ item }: { item: MediaOrderItem }) {
  if (!item.reason) return null
  const hasFailed = MEDIA_ITEM_STATES[item.state].tone === 'danger'
  return <p className={classNames('cap', hasFailed ? 'text-danger' : 'soft')}>{item.reason}</p>
}
