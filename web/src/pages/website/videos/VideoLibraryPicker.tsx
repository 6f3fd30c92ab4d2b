import { Link } from 'react-router'
import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { formatDuration, WEBSITE_VIDEO_MAX } from '../../../domain/videos.ts'
import { safeHref } from '../../../domain/web-address.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Picture } from '../../../ui/files/Picture.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { ReadFailure } from '../shell/ReadFailure.tsx'

interface VideoLibraryPickerProps {
  library: Resource<EnterpriseVideo[]>
  chosenIds: readonly string[]
  locked: boolean
  onAdd: (video: EnterpriseVideo) => void
}

export function VideoLibraryPicker({ library, chosenIds, locked, onAdd }: VideoLibraryPickerProps) {
  const videos = library.data ?? []
  const { items, search, pager } = useFilteredPaging(videos, ({ title, description, filename }) => [
    `${title} ${description} ${filename}`,
  ])
  const isFull = chosenIds.length >= WEBSITE_VIDEO_MAX
  const uploadHint = (
    <>
      企业视频库暂无视频，请先前往「<Link to="/enterprise-videos">企业视频</Link>」上传。
    </>
  )

  return (
    <Card
      data-website-video-library-picker
      title="从企业视频库添加"
      description={`已选 ${chosenIds.length} / ${WEBSITE_VIDEO_MAX} 个`}
      actions={
        <SearchBox compact placeholder="搜索企业视频" ariaLabel="搜索企业视频库" {...search} />
      }
    >
      {library.loading && <ListSkeleton variant="grid" />}
      <div className="px-5 pt-4 empty:hidden">
        <ReadFailure of={library} isEmpty={videos.length === 0} />
      </div>
      {!library.loading && !library.error && items.length === 0 && (
        <EmptyState icon="tv" text={videos.length > 0 ? '没有匹配的企业视频' : uploadHint} />
      )}
      <ul className="vyr-card-body vyr-thumbs gap-y-4 empty:hidden">
        {items.map((video) => {
          const poster = safeHref(video.posterUrl)
          const isChosen = chosenIds.includes(video.id)
          return (
            <li key={video.id}>
              <Picture
                className="aspect-video"
                src={poster}
                alt={video.title}
                failure={poster ? '' : '无封面'}
              />
              <b className="truncate" title={video.title}>
                {video.title}
              </b>
              <div className="mt-1 flex items-center justify-between">
                <span className="muted num">{formatDuration(video.durationSec) || '视频'}</span>
                <Button small disabled={locked || isChosen || isFull} onClick={() => onAdd(video)}>
                  {isChosen ? '已添加' : '添加到官网'}
                </Button>
              </div>
            </li>
          )
        })}
      </ul>
      <PagerBar compact label="可选企业视频分页" unit="个" {...pager} />
    </Card>
  )
}
