import { ConsoleApi } from '../../../api/index.ts'
import { listFromReply, recordOf, text } from '../../../contracts/readers.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'

/** Addresses by album image id. */
export type AlbumImageUrls = ReadonlyMap<string, string>

const NONE: AlbumImageUrls = new Map()

/** Read once for a page: an image that is made later has no address until the page is opened again. */
export function useAlbumImageUrls(): AlbumImageUrls {
  const urls = useResource('image-text-album-urls', async () => {
    const images = listFromReply(await ConsoleApi.albumList()).filter(
      recordOf({ id: text(), url: text(1) }),
    )
    return new Map(images.map(({ id, url }) => [id, url]))
  })
  return urls.data ?? NONE
}

export function albumImageUrl(urls: AlbumImageUrls, imageId: string | null): string | undefined {
  return imageId ? urls.get(imageId) : undefined
}
