import { useState } from 'react'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import {
  parseMediaCatalogPage,
  type MediaCatalogPage,
} from '../../../contracts/official-media/catalog.ts'
import type { MediaCategory } from '../../../contracts/official-media/labels.ts'
import { ensure } from '../../../contracts/readers.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { LOAD_FAILURE } from '../media-widgets.tsx'
import { defaultCatalogFilters, type CatalogFilters } from './catalog-filters.ts'

export type Catalog = ReturnType<typeof useCatalog>

/** One category's media as the filters narrow them. */
export function useCatalog(category: MediaCategory) {
  const [filters, setFilters] = useState(() => defaultCatalogFilters(category))
  const [shown, setShown] = useState<MediaCatalogPage>()

  const { data, loading, error, reload } = useResource(
    JSON.stringify([category, filters]),
    async (signal) => {
      const reply = parseMediaCatalogPage(await OfficialMediaApi.catalog(category, filters, signal))
      ensure(
        reply.category === category && reply.page === filters.page && reply.limit === filters.limit,
        '媒体分页结果已变化，请重新加载',
      )
      return reply
    },
    { failure: LOAD_FAILURE },
  )

  const lastPage = Math.max(1, Math.ceil((data?.total ?? 0) / filters.limit))
  if (data && filters.page > lastPage) setFilters({ ...filters, page: lastPage })
  else if (data && data !== shown) setShown(data)

  return {
    category,
    filters,
    /** Back to the first page, unless the change names another. */
    change: (part: Partial<CatalogFilters>) =>
      setFilters((last) => ({ ...last, page: 1, ...part })),
    /** The last good page: it stays while the next one loads, and when that fails. */
    shown,
    loading,
    error,
    reload,
  }
}
