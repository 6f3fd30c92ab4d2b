import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useLibrarySearch } from '../use-library-search.ts'
import { VideoCard } from '../../../features/videos/VideoCard.tsx'

interface VideoLibraryListProps {
  videos: Resource<EnterpriseVideo[]>
  busy: boolean
  onRetry: () => void
  onOpen: (kind: 'play' | 'publish' | 'edit', video: EnterpriseVideo) => void
  onDelete: (video: EnterpriseVideo) => void
}

export function VideoLibraryList({
  videos,
  busy,
  onRetry,
  onOpen,
  onDelete,
}: VideoLibraryListProps) {
  const { data, error, loading } = videos
  const list = useLibrarySearch(data ?? [], ({ title, description, filename, tags }) => [
    title,
    description,
    filename,
    ...tags,
  ])
  const nothing = list.wanted
    ? '没有匹配的企业视频，请尝试其他关键词'
    : '还没有上传视频，点击右上角「上传视频」开始添加'

  return (
    <Card>
      <div className="vyr-card-head">
        <SearchBox
          {...list.search}
          className="w-72"
          placeholder="搜索视频标题、简介或文件名…"
          ariaLabel="搜索企业视频"
        />
        {data && <span className="dense muted">{`共 ${data.length} 个视频`}</span>}
      </div>
      {loading && <ListSkeleton variant="grid" count={6} label="正在加载企业视频" />}
      {error && <LoadFailure text={error} onRetry={onRetry} />}
      {data && !error && list.items.length === 0 && <EmptyState icon="play" text={nothing} />}
      {!error && list.items.length > 0 && (
        <>
          <div className="vyr-media-grid">
            {list.items.map((video) => (
              <VideoCard
                key={video.id}
                video={video}
                playLabel="播放视频："
                noPosterText="暂无封面 · 点击播放"
                onPlay={() => onOpen('play', video)}
              >
                <fieldset className="flex flex-wrap" disabled={busy || videos.locked}>
                  <Button
                    small
                    className="mr-1"
                    data-video-publish-douyin={video.id}
                    onClick={() => onOpen('publish', video)}
                  >
                    发布到抖音
                  </Button>
                  <Button small kind="quiet" onClick={() => onOpen('play', video)}>
                    播放
                  </Button>
                  <Button small kind="quiet" onClick={() => onOpen('edit', video)}>
                    编辑
                  </Button>
                  <Button small soft kind="danger" onClick={() => onDelete(video)}>
                    删除
                  </Button>
                </fieldset>
              </VideoCard>
            ))}
          </div>
          <PagerBar {...list.pager} label="企业视频分页" unit="个视频" disabled={busy} />
        </>
      )}
    </Card>
  )
}
