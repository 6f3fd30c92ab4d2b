import { dotted } from '../../../domain/text/phrases.ts'
import { formatDuration } from '../../../domain/videos.ts'
import { safeHref } from '../../../domain/web-address.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { Picture } from '../../../ui/files/Picture.tsx'
import { VIDEO_DESCRIPTION_MAX, type WebsiteVideo } from './website-video.ts'

interface WebsiteVideoEntryProps {
  video: WebsiteVideo
  /** Counted from 1. */
  position: number
  isLast: boolean
  isPicking: boolean
  onTogglePicker: () => void
  onChange: (changes: Partial<WebsiteVideo>) => void
  onMove: (direction: -1 | 1) => void
  onRemove: () => void
}

export function WebsiteVideoEntry(props: WebsiteVideoEntryProps) {
  const { video, position, isLast, isPicking, onChange, onMove } = props
  const src = safeHref(video.url)
  const source = [video.videoTitle || video.videoId, formatDuration(video.durationSec)]
  const tool = (verb: string) =>
    ({ small: true, kind: 'quiet', 'aria-label': `${verb}视频 ${position}` }) as const

  return (
    <div className="grid grid-cols-[208px_minmax(0,1fr)] items-start gap-4">
      {src ? (
        // oxlint-disable-next-line jsx-a11y/media-has-caption -- the library keeps no captions
        <video
          controls
          playsInline
          className="aspect-video w-full rounded-lg bg-inset object-cover"
          preload="metadata"
          src={src}
          poster={safeHref(video.posterUrl) || undefined}
        />
      ) : (
        <Picture className="aspect-video" src={undefined} alt="" failure="无视频" />
      )}
      <div className="grid grid-cols-1 gap-2">
        <div className="flex flex-wrap items-center gap-y-1">
          <span className="soft dense min-w-0 flex-1 basis-60 truncate pr-2">
            原视频：{dotted(...source)}
          </span>
          <Button small aria-expanded={isPicking} onClick={props.onTogglePicker}>
            {isPicking ? '收起选图' : '自定义封面'}
          </Button>
          {video.posterImageId && (
            <Button
              small
              kind="quiet"
              onClick={() => onChange({ posterImageId: null, posterUrl: '' })}
            >
              清除封面
            </Button>
          )}
          <Button {...tool('上移')} data-quick disabled={position === 1} onClick={() => onMove(-1)}>
            ↑
          </Button>
          <Button {...tool('下移')} data-quick disabled={isLast} onClick={() => onMove(1)}>
            ↓
          </Button>
          <Button {...tool('移除')} onClick={props.onRemove}>
            ✕
          </Button>
        </div>
        <Input
          placeholder="官网展示标题"
          aria-label={`视频标题 ${position}`}
          maxLength={200}
          value={video.title}
          onChange={({ target }) => onChange({ title: target.value })}
        />
        <Input
          placeholder="官网展示简介（选填）"
          aria-label={`视频简介 ${position}`}
          maxLength={VIDEO_DESCRIPTION_MAX}
          value={video.description}
          onChange={({ target }) => onChange({ description: target.value })}
        />
      </div>
    </div>
  )
}
