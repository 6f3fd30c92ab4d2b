import { useState } from 'react'
import { safeHref } from '../../../domain/web-address.ts'
import { Picture } from '../../../ui/files/Picture.tsx'
import { albumThumbnailUrl, type AlbumImage } from './album-image.ts'

/** A thumbnail that loads once it is seen, or for a preview the whole image. */
export function AlbumImageView({
  image,
  preview = false,
}: {
  image: AlbumImage
  preview?: boolean
}) {
  const [isBroken, setIsBroken] = useState(false)
  const address = safeHref(image.url)
  if (!address || isBroken) return <Picture src={undefined} alt="" failure="图片暂时无法加载" />

  const picture = (
    <img
      src={preview ? address : albumThumbnailUrl(address)}
      alt={image.name}
      loading={preview ? 'eager' : 'lazy'}
      decoding="async"
      className={preview ? 'mx-auto max-h-[55vh] max-w-full rounded-lg object-contain' : undefined}
      onError={() => setIsBroken(true)}
    />
  )
  return preview ? picture : <span className="vyr-picture">{picture}</span>
}
