import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'
import { Button } from '../controls/Button.tsx'
import { CheckBox } from '../controls/CheckBox.tsx'
import { SearchBox } from '../controls/SearchBox.tsx'
import { groupSelectionState, toggleGroupSelection } from './group-selection.ts'
import { DEFAULT_PAGE_SIZE, PagerBar } from './ListPagination.tsx'
import { useFilteredPaging } from './use-filtered-paging.ts'

export interface PickOption {
  id: string
  label: string
  /** A second line. */
  detail?: string
  /** What the search looks at, if not the label alone. */
  searched?: readonly (string | undefined)[]
  /** Accessible name of the box, if not its texts. */
  name?: string
  /** It can only be unticked. */
  unavailable?: boolean
}

interface PickListProps {
  options: readonly PickOption[]
  selected: readonly string[]
  onChange: (ids: string[]) => void
  texts: { search: string; searchLabel?: string; noMatch: string; pager: string; unit: string }
  /** Names what else has narrowed the options; a change shows the first page. */
  filters?: string
  limit?: number
  /** Beside the search box: `ToggleAll`, filters. Gets the ids that the search has left. */
  renderTools?: (matching: string[]) => ReactNode
}

/** Many options to tick, with a search and pages. A disabled fieldset around it locks it. */
export function PickList({
  options,
  selected,
  onChange,
  texts,
  filters,
  limit = Infinity,
  renderTools,
}: PickListProps) {
  const list = useFilteredPaging(options, ({ label, searched }) => searched ?? [label], filters)
  return (
    <div className="grid min-w-0 gap-2">
      <div className="vyr-actions">
        <SearchBox
          compact
          {...list.search}
          placeholder={texts.search}
          ariaLabel={texts.searchLabel}
        />
        {renderTools?.(list.matching.map(({ id }) => id))}
      </div>
      {list.items.length === 0 && <p className="muted dense py-3">{texts.noMatch}</p>}
      <div className="grid gap-x-2 gap-y-0.5 md:grid-cols-2">
        {list.items.map(({ id, label, detail, name, unavailable }) => {
          const ticked = selected.includes(id)
          return (
            <CheckBox
              key={id}
              className={classNames(
                'rounded-lg px-2 py-1.5',
                ticked ? 'bg-accent-soft' : 'hover:bg-hover',
              )}
              aria-label={name}
              checked={ticked}
              disabled={!ticked && (unavailable || selected.length >= limit)}
              onChange={() => onChange(toggleGroupSelection(selected, [id]))}
            >
              <span className="min-w-0 wrap-anywhere">
                {label}
                {detail && <span className="cap muted block">{detail}</span>}
              </span>
            </CheckBox>
          )
        })}
      </div>
      {list.pager.total > DEFAULT_PAGE_SIZE && (
        <PagerBar compact {...list.pager} label={texts.pager} unit={texts.unit} />
      )}
    </div>
  )
}

interface ToggleAllProps {
  /** The ids that the button ticks or unticks. */
  group: readonly string[]
  selected: readonly string[]
  onChange: (ids: string[]) => void
  /** What the group is called, after "全选". */
  what?: string
  limit?: number
}

export function ToggleAll({ group, selected, onChange, what = '', limit }: ToggleAllProps) {
  const verb = groupSelectionState(selected, group) === 'all' ? '取消全选' : '全选'
  return (
    <Button
      small
      kind="quiet"
      onClick={() => onChange(toggleGroupSelection(selected, group, limit))}
    >
      {verb + what}
    </Button>
  )
}
