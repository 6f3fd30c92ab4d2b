import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { VideoCard } from '../../../features/videos/VideoCard.tsx'
import type { VideoPublishContext } from '../../../features/douyin-video/publish-context.ts'
import { videoStateOf } from '../../../features/douyin-video/video-tasks.ts'
import { TaskButton, VideoBadge, type TaskPlaces } from './VideoStanding.tsx'

interface DouyinVideoListProps extends TaskPlaces {
  context: Resource<VideoPublishContext>
  selection: readonly string[]
  disabled: boolean
  onToggle: (videoId: string) => void
  onPreview: (video: EnterpriseVideo) => void
  onPublish: (video: EnterpriseVideo) => void
}

export function DouyinVideoList({
  context: { data, loading, error, reload },
  selection,
  disabled,
  onToggle,
  onPreview,
  onPublish,
  ...places
}: DouyinVideoListProps) {
  const list = useFilteredPaging(data?.videos ?? [], ({ title, description, filename }) => [
    `${title} ${description} ${filename}`,
  ])

  const card = (video: EnterpriseVideo, context: VideoPublishContext) => {
    const state = videoStateOf(video.id, context)
    return (
      <VideoCard
        key={video.id}
        video={video}
        playLabel="预览视频："
        noPosterText="暂无封面"
        selection={{ checked: selection.includes(video.id), onChange: () => onToggle(video.id) }}
        onPlay={() => onPreview(video)}
      >
        <VideoBadge state={state} />
        <fieldset className="ml-auto flex flex-wrap gap-1" disabled={disabled}>
          <TaskButton state={state} {...places} />
          {state.offersPublishing && (
            <Button small data-publish-douyin-video={video.id} onClick={() => onPublish(video)}>
              {state.active || state.problem ? '发其他账号' : '发布到抖音'}
            </Button>
          )}
        </fieldset>
      </VideoCard>
    )
  }

  return (
    <Card>
      <div className="vyr-card-head">
        <SearchBox
          {...list.search}
          className="w-72"
          placeholder="搜索企业视频标题、简介或文件名…"
          ariaLabel="搜索待发布的企业视频"
        />
        <Button kind="quiet" className="ml-auto" onClick={places.onOpenRecords}>
          前往发布记录查看全部状态 →
        </Button>
      </div>
      {loading && <ListSkeleton variant="grid" count={6} label="正在加载企业视频" />}
      {!data && error && <LoadFailure text={error} onRetry={reload} />}
      {data && list.items.length === 0 && (
        <EmptyState icon="play" text={list.wanted ? '没有匹配的企业视频' : emptyText(data)} />
      )}
      {data && list.items.length > 0 && (
        <div className="vyr-media-grid">{list.items.map((video) => card(video, data))}</div>
      )}
      <PagerBar {...list.pager} label="抖音视频发布分页" unit="条视频" />
    </Card>
  )
}

function emptyText({ canUpload }: VideoPublishContext): string {
  return canUpload
    ? '暂无企业视频，可点击右上角「上传本地视频并发布」，或在网页端「企业视频」库中上传'
    : '关联企业账号的视频库中暂无视频，请先在网页端「企业视频」上传视频'
}
