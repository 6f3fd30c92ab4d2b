import { useFilteredPaging } from '../../ui/lists/use-filtered-paging.ts'

const ALBUM_PAGE_SIZES = [10, 20, 40]

/** Search and pages of a library. A search text may reach from one text of an entry into the next. */
export function useLibrarySearch<Entry>(
  entries: readonly Entry[],
  textsOf: (entry: Entry) => string[],
  filters = '',
) {
  return useFilteredPaging(
    entries,
    (entry) => [textsOf(entry).join(' ')],
    filters,
    ALBUM_PAGE_SIZES,
  )
}
