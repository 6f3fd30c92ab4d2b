import { useState } from 'react'
import { classNames } from '../class-names.ts'
import { Icon } from '../Icon.tsx'

export interface PictureProps {
  /** Without one the frame stays empty. */
  src: string | undefined
  alt: string
  /** Shows all of it, as logos and codes need; otherwise it fills the frame. */
  whole?: boolean
  /** Why there is nothing to show. */
  failure?: string
  /** The frame is 4:3 and as wide as its place, unless a class says otherwise. */
  className?: string
}

/** An image in a frame that keeps its size. It is fetched only when it comes into view. */
export function Picture({ src, alt, whole = false, failure = '', className }: PictureProps) {
  const [broken, setBroken] = useState<string>()
  const problem = failure || (src && src === broken ? '图片无法显示' : '')
  return (
    <span className={classNames('vyr-picture', whole && 'is-whole', className)}>
      {src && !problem ? (
        <img src={src} alt={alt} loading="lazy" decoding="async" onError={() => setBroken(src)} />
      ) : (
        <Icon name={problem ? 'image-off' : 'image'} size={20} />
      )}
      {problem && <small title={problem}>{problem}</small>}
    </span>
  )
}
