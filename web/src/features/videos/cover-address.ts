import type { EnterpriseVideo } from '../../contracts/media/video.ts'
import { safeHref } from '../../domain/web-address.ts'
import type { AlbumView } from '../album/album-view.ts'

/** Where the chosen cover can be seen. The video knows its own, also when the album doesn't list it. */
export function coverAddress(
  video: EnterpriseVideo,
  imageId: string | null,
  album: AlbumView | undefined,
): string {
  if (imageId === null) return ''
  const own = imageId === video.posterImageId ? video.posterUrl : ''
  return safeHref(album?.images.find(({ id }) => id === imageId)?.url ?? own)
}
