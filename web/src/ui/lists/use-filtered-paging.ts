import { useState } from 'react'
import { DEFAULT_PAGE_SIZE, PAGE_SIZE_OPTIONS, useLocalPaging } from './ListPagination.tsx'

/**
 * Searches and pages a list that is wholly in memory. A row matches when one of its texts holds the
 * search text, in any case. `filters` names whatever else has narrowed `rows`: when it or the search
 * changes, the first page is shown again.
 */
export function useFilteredPaging<Row>(
  rows: readonly Row[],
  textsOf: (row: Row) => readonly (string | undefined)[],
  filters = '',
  pageSizeOptions = PAGE_SIZE_OPTIONS,
) {
  const [search, setSearch] = useState('')
  const wanted = search.trim().toLocaleLowerCase()
  const matching = rows.filter((row) =>
    textsOf(row).some((text = '') => text.toLocaleLowerCase().includes(wanted)),
  )
  const { items, pager } = useLocalPaging(
    matching,
    JSON.stringify([wanted, filters]),
    DEFAULT_PAGE_SIZE,
    pageSizeOptions,
  )
  return {
    /** The search text as it is compared. */
    wanted,
    matching,
    /** The rows of the page. */
    items,
    /** For `SearchBox`. */
    search: { value: search, onChange: setSearch },
    /** For `PagerBar`. */
    pager,
  }
}
