import type { CitationSource } from '../../../contracts/monitoring/answer-sources.ts'
import { parseWebAddress } from '../../../domain/web-address.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { OutsideLink } from '../shared/evidence/marks.tsx'
import { Fold } from '../shared/Fold.tsx'
import { Sightings } from './Sightings.tsx'

interface CitationSourceRowProps {
  source: CitationSource
  selected: boolean
  locked: boolean
  onToggle: () => void
}

export function CitationSourceRow({ source, selected, locked, onToggle }: CitationSourceRowProps) {
  const { url, directionName, records } = source
  const title = source.title || url
  return (
    <li className={selected ? 'is-selected' : undefined}>
      <span className="flex h-5.5 items-center">
        <CheckBox
          aria-label={`选择来源 ${title}`}
          checked={selected}
          disabled={locked}
          onChange={onToggle}
        />
      </span>
      <div className="min-w-0 flex-1 wrap-anywhere">
        <div className="vyr-actions gap-y-0">
          <b className="min-w-0">
            <OutsideLink url={parseWebAddress(url)?.href ?? ''}>{title}</OutsideLink>
          </b>
          {records.some(({ attribution }) => attribution) && (
            <Chip tone="success">含自家已发文章</Chip>
          )}
          <span className="dense soft num ml-auto">
            {directionName} · <b>{records.length}</b> 条引用记录
          </span>
        </div>
        <p className="cap muted line-clamp-2">{url}</p>
        <Fold summary="查看引用记录">
          <Sightings records={records} />
        </Fold>
      </div>
    </li>
  )
}
