import { useState } from 'react'
import { Link } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import type { ImageTextWork } from '../../../contracts/content/image-text.ts'
import { IMAGE_TEXT_TEMPLATE_LABELS } from '../../../domain/image-text.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { albumImageUrl, useAlbumImageUrls } from './album-image-urls.ts'
import { createPath, worksPath, type FrameProps } from './image-text-frames.ts'
import { amountsLine, IMAGE_GRID, ImageTextStatusBadge, ImageTextTile } from './ImageTextCards.tsx'

export function ImageTextWorksPage({ studio = false }: FrameProps) {
  const works = useResource('image-text-works', () => ConsoleApi.imageTextWorks())
  const urls = useAlbumImageUrls()
  const [status, setStatus] = useState('all')
  const [template, setTemplate] = useState('all')
  const list = useFilteredPaging(
    (works.data ?? []).filter(
      (work) => ['all', work.status].includes(status) && ['all', work.template].includes(template),
    ),
    ({ title }) => [title],
    `${status} ${template}`,
  )
  const statuses = {
    all: '全部',
    succeeded: '已完成',
    partial: '部分成功',
    running: '生成中',
    reconciling: studio ? '处理中' : '对账中',
    failed: '失败',
    review_rejected: '审核未通过',
  }

  return (
    <>
      <PageHeader
        title={studio ? '我的作品' : '图文作品'}
        description={
          studio
            ? '管理已生成的原创图文作品，支持按模板与状态筛选，进入详情页可分享发布至抖音。'
            : '已生成的成品图按模板与状态筛选；成品带「AI 生成」标识，不遮挡图片；转小红书只生成发布草稿。'
        }
        actions={
          <Link className="vyr-btn-primary" to={createPath(studio)}>
            <Icon name="plus" />
            {studio ? '新建创作' : '去创作'}
          </Link>
        }
      />
      <Card>
        <div className="vyr-card-head">
          <SearchBox {...list.search} placeholder="搜索图文作品标题" />
          <WorksFilter name="状态" options={statuses} value={status} onChange={setStatus} />
          <WorksFilter
            name="模板"
            options={{ all: '全部模板', ...IMAGE_TEXT_TEMPLATE_LABELS }}
            value={template}
            onChange={setTemplate}
          />
        </div>
        {works.loading && <ListSkeleton variant="grid" label="正在读取作品库…" />}
        {works.error && <LoadFailure text="作品库读取失败，请稍后重试。" onRetry={works.reload} />}
        {works.data && list.items.length === 0 && (
          <EmptyState icon="image" text="还没有符合条件的作品，去「图文创作」生成第一幅吧。" />
        )}
        {list.items.length > 0 && (
          <div className={classNames('vyr-card-body', IMAGE_GRID)}>
            {list.items.map((work) => (
              <WorkLink
                key={work.id}
                work={work}
                cover={albumImageUrl(urls, work.coverImageId)}
                studio={studio}
              />
            ))}
          </div>
        )}
        <PagerBar {...list.pager} label="图文作品分页" unit="个作品" />
      </Card>
    </>
  )
}

interface WorksFilterProps {
  name: string
  options: Record<string, string>
  value: string
  onChange: (value: string) => void
}

function WorksFilter({ name, options, value, onChange }: WorksFilterProps) {
  return (
    <label className="soft dense flex items-center gap-2 whitespace-nowrap">
      {name}
      <Select
        aria-label={`按${name}筛选`}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      >
        <Options of={options} />
      </Select>
    </label>
  )
}

function WorkLink({
  work,
  cover,
  studio,
}: {
  work: ImageTextWork
  cover?: string
  studio: boolean
}) {
  const { title, status, imageIds } = work
  return (
    <Link
      to={`${worksPath(studio)}/${encodeURIComponent(work.id)}`}
      className="grid grid-cols-1 content-start gap-0.5 rounded-lg text-inherit no-underline hover:text-accent"
    >
      <ImageTextTile
        url={cover}
        status={status}
        label={title || '图文作品'}
        badge={status === 'succeeded'}
        compact={studio}
      />
      <div className="mt-1.5 flex items-center justify-between gap-2">
        <b className="truncate" title={title}>
          {title || '未命名作品'}
        </b>
        <ImageTextStatusBadge status={status} />
      </div>
      <p className="cap soft">{`${IMAGE_TEXT_TEMPLATE_LABELS[work.template]} · ${imageIds.length > 0 ? `${imageIds.length} 张成品` : '—'}`}</p>
      {!studio && <p className="cap muted">{amountsLine(work)}</p>}
      <p className="cap muted">{localTime(work.createdAt)}</p>
    </Link>
  )
}
