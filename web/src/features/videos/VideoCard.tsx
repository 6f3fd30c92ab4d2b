import type { ReactNode } from 'react'
import type { EnterpriseVideo } from '../../contracts/media/video.ts'
import { formatDuration, videoFacts } from '../../domain/videos.ts'
import { safeHref } from '../../domain/web-address.ts'
import { classNames } from '../../ui/class-names.ts'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { Poster } from './Poster.tsx'

interface VideoCardProps {
  video: EnterpriseVideo
  /** Names the click on the cover; the title follows it. */
  playLabel: string
  noPosterText: string
  onPlay: () => void
  /** Puts a tick box on the cover. */
  selection?: { checked: boolean; onChange: () => void }
  /** Its state and actions. */
  children: ReactNode
}

export function VideoCard({
  video,
  playLabel,
  noPosterText,
  onPlay,
  selection,
  children,
}: VideoCardProps) {
  const { title, description } = video
  const poster = safeHref(video.posterUrl)
  const duration = formatDuration(video.durationSec)
  return (
    <article
      className={classNames('vyr-media-tile', selection?.checked && 'is-selected')}
      aria-label={title}
    >
      <button
        type="button"
        className="vyr-media-cover"
        aria-label={playLabel + title}
        onClick={onPlay}
      >
        <Poster src={poster} missing={noPosterText} />
        {poster && (
          <span className="vyr-media-mark is-play">
            <Icon name="play" size={18} />
          </span>
        )}
        {duration && <span className="vyr-media-mark num right-2 bottom-2">{duration}</span>}
      </button>
      {selection && (
        <CheckBox className="vyr-media-mark top-2 left-2" {...selection}>
          选择
        </CheckBox>
      )}
      <h3 className="truncate text-sm font-semibold" title={title}>
        {title}
      </h3>
      <p className="cap muted">{videoFacts(video)}</p>
      {description && <p className="soft line-clamp-2 wrap-anywhere">{description}</p>}
      <footer>{children}</footer>
    </article>
  )
}
