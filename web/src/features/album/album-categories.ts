import { useEffect } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import { asObject, listFromReply, numberOr, readId, textOr } from '../../contracts/readers.ts'
import { useResource, type Resource } from '../../ui/hooks/use-resource.ts'

const CHANGED = 'vyr:album-categories-changed'

export interface AlbumCategory {
  id: string
  name: string
  /** How many images it holds. */
  count: number
  /** Can't be deleted. */
  protected: boolean
}

/** The categories as they are now. `reload` has sidebar and album page read them again. */
export function useAlbumCategories(): Resource<AlbumCategory[]> {
  const categories = useResource('album-categories', loadAlbumCategories)
  const { reload } = categories
  useEffect(() => {
    window.addEventListener(CHANGED, reload)
    return () => window.removeEventListener(CHANGED, reload)
  }, [reload])
  return { ...categories, reload: notifyAlbumCategoriesChanged }
}

function notifyAlbumCategoriesChanged(): void {
  window.dispatchEvent(new Event(CHANGED))
}

export async function loadAlbumCategories(): Promise<AlbumCategory[]> {
  return listFromReply(await ConsoleApi.albumCategories()).flatMap(readCategory)
}

/** Only a category without an id is left out: nothing could be done with it. */
function readCategory(value: unknown): AlbumCategory[] {
  const entry = asObject(value)
  const id = readId(entry.id)
  if (id === '') return []
  const name = textOr(entry.name, '')
  return [{ id, name, count: numberOr(entry.count, 0), protected: Boolean(entry.protected) }]
}
