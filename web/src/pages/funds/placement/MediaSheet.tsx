import type { MouseEvent } from 'react'
import type { MediaResource } from '../../../contracts/official-media/catalog.ts'
import type { MediaCategory } from '../../../contracts/official-media/labels.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { MediaLink, yuan } from '../media-widgets.tsx'
import { findEntry, pickPlacement, toggleMedia, type Cart, type CartChange } from './cart.ts'
import { NEWS_COLUMNS, SELF_MEDIA_COLUMNS, TierChip } from './media-columns.tsx'
import { reachText } from './media-texts.ts'

interface MediaSheetProps {
  category: MediaCategory
  media: readonly MediaResource[]
  cart: Cart
  /** Nothing can be chosen. */
  inert: boolean
  /** Other rows have been asked for, and have yet to come. */
  isOutdated: boolean
  onCartChange: (change: CartChange) => void
}

export function MediaSheet(props: MediaSheetProps) {
  const { category, media, cart, inert, isOutdated, onCartChange } = props
  const selectable = inert ? [] : media.filter(({ enabled }) => enabled)
  const selectedCount = selectable.filter((medium) => findEntry(cart, medium)).length
  const toggle = (chosen: readonly MediaResource[]) => onCartChange(toggleMedia(cart, chosen))

  const clickRow = ({ target }: MouseEvent, medium: MediaResource) => {
    const isOnControl = target instanceof Element && target.closest('a, button, input')
    if (!isOnControl && selectable.includes(medium)) toggle([medium])
  }

  const choice: Column<MediaResource> = {
    title: '选择',
    head: (
      <CheckBox
        aria-label="选择本页媒体"
        checked={selectedCount > 0 && selectedCount === selectable.length}
        mixed={selectedCount > 0 && selectedCount < selectable.length}
        // Whoever has just filtered means the media that are still to come.
        disabled={isOutdated || selectable.length === 0}
        onChange={() => toggle(selectable)}
      />
    ),
    render: (medium) => (
      <CheckBox
        aria-label={`选择${medium.name}`}
        checked={findEntry(cart, medium) !== undefined}
        disabled={!selectable.includes(medium)}
        onChange={() => toggle([medium])}
      />
    ),
  }

  const price = (medium: MediaResource) => {
    const { placements } = medium.profile
    if (placements.length === 0) return <b className="num">{yuan(medium.amount)}</b>
    return (
      <div className="grid justify-items-start gap-1">
        {placements.map((placement) => (
          <Filter
            key={placement.key}
            pressed={findEntry(cart, medium)?.placement?.key === placement.key}
            disabled={!selectable.includes(medium)}
            onClick={() => onCartChange(pickPlacement(cart, medium, placement))}
          >
            {`${placement.label} ${yuan(placement.amount)}`}
          </Filter>
        ))}
      </div>
    )
  }

  return (
    <div className="vyr-media-sheet">
      <DataTable
        label="媒体列表"
        rows={media}
        rowKey={({ id }) => id}
        rowProps={(medium) => ({
          className: findEntry(cart, medium) && 'is-selected',
          onClick: (event) => clickRow(event, medium),
        })}
        columns={[
          choice,
          { title: '媒体名称', long: true, render: mediumName },
          { title: '价格', end: category !== 'wemedia', render: price },
          ...(category === 'wemedia' ? SELF_MEDIA_COLUMNS : NEWS_COLUMNS),
        ]}
      />
    </div>
  )
}

function mediumName(medium: MediaResource) {
  const name = <b>{medium.name}</b>
  return (
    <div>
      <TierChip medium={medium} />
      <MediaLink address={medium.caseLink} fallback={name}>
        {name}
      </MediaLink>
      <small>{reachText(medium)}</small>
    </div>
  )
}
