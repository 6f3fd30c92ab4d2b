import { ConsoleApi } from '../../api/index.ts'
import { asText, lenient } from '../../contracts/lenient.ts'
import { asObject, listFromReply, readId } from '../../contracts/readers.ts'

const readImage = lenient({ id: readId, url: asText, name: asText, categoryId: readId })
const readCategory = lenient({ id: readId, name: asText })

export type AlbumViewImage = ReturnType<typeof readImage>

export interface AlbumView {
  images: AlbumViewImage[]
  categories: ReturnType<typeof readCategory>[]
}

/** The album as the website's pickers see it. */
export async function loadAlbumView(): Promise<AlbumView> {
  return readAlbumView(await ConsoleApi.websiteGallery())
}

export function readAlbumView(reply: unknown): AlbumView {
  const { images, categories } = asObject(reply)
  return {
    images: listFromReply(images).map(readImage),
    categories: listFromReply(categories).map(readCategory),
  }
}
