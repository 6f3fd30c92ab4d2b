import { Picture } from '../../ui/files/Picture.tsx'
import { Icon } from '../../ui/Icon.tsx'

interface PosterProps {
  src: string | undefined
  alt?: string
  /** Stands beside a play mark when there is no picture. */
  missing?: string
}

/** A video's cover in a frame of 16:9. */
export function Poster({ src, alt = '', missing }: PosterProps) {
  if (src) return <Picture src={src} alt={alt} className="aspect-video" />
  return (
    <span className="vyr-picture cap aspect-video px-3 text-center">
      <Icon name="play" size={20} />
      {missing}
    </span>
  )
}
