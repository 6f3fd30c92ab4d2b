import { useEffect, useState } from 'react'
import { ConsoleApi } from '../api/index.ts'
import {
  isBoolean,
  isNumber,
  listFromReply,
  optional,
  recordOf,
  text,
  type Shape,
} from '../contracts/readers.ts'
import { useResource, type Resource } from '../ui/useResource.ts'

const CHANGED = 'vyr:album-categories-changed'

const CATEGORY = {
  id: text(1),
  name: text(),
  /** How many images it holds. */
  count: optional(isNumber),
  /** Can't be deleted. */
  protected: optional(isBoolean),
}
export type AlbumCategory = Shape<typeof CATEGORY>

/** The categories as they are now: sidebar and album page read them again after every change. */
export function useAlbumCategories(): Resource<AlbumCategory[]> {
  const [changes, setChanges] = useState(0)
  useEffect(() => {
    const reload = () => setChanges((count) => count + 1)
    window.addEventListener(CHANGED, reload)
    return () => window.removeEventListener(CHANGED, reload)
  }, [])
  const categories = useResource(`album-categories-${changes}`, async () =>
    listFromReply(await ConsoleApi.albumCategories()).filter(recordOf(CATEGORY)),
  )
  // The former list stays until the next one has arrived: the sidebar must not jump.
  const [shown, setShown] = useState(categories.data)
  if (categories.data && categories.data !== shown) setShown(categories.data)
  return { ...categories, data: categories.data ?? shown }
}

export function notifyAlbumCategoriesChanged(): void {
  window.dispatchEvent(new Event(CHANGED))
}
