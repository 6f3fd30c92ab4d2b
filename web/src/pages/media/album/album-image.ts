import { oneOf } from '#bridge/shapes.ts'
import { asText, lenient } from '../../../contracts/lenient.ts'
import { listFromReply, nameList, readId } from '../../../contracts/readers.ts'
import { MATERIAL_KIND_LABELS, MATERIAL_KINDS } from '../../../domain/brand-data.ts'

const isKind = oneOf(MATERIAL_KINDS)

const readImage = lenient({
  id: readId,
  name: asText,
  url: asText,
  categoryId: readId,
  tags: nameList,
  description: asText,
  material: lenient({
    kind: (value: unknown) => (isKind(value) ? value : 'unknown'),
    capturedOn: asText,
    location: lenient({ name: asText, address: asText }),
  }),
  updatedAt: asText,
})

export type AlbumImage = ReturnType<typeof readImage>

export function readAlbumImages(reply: unknown): AlbumImage[] {
  return listFromReply(reply).map(readImage)
}

export function materialLine({ kind, capturedOn, location }: AlbumImage['material']): string {
  const label = MATERIAL_KIND_LABELS[kind]
  if (kind !== 'photo') return label
  return `${label} · ${capturedOn || '日期待补全'} · ${location.name || '地点待补全'}`
}

/** The service scales down the images that it stores itself. */
export function albumThumbnailUrl(address: string): string {
  if (!address.startsWith('/uploads/')) return address
  return `${address}${address.includes('?') ? '&' : '?'}edge=480`
}
