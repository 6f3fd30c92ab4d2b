import { useState } from 'react'
import { ensure } from '../../../contracts/readers.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { useLibrarySearch } from '../use-library-search.ts'
import { AlbumDialogs, type AlbumDialog } from './AlbumDialogs.tsx'
import { AlbumImageCard } from './AlbumImageCard.tsx'
import type { Album } from './use-album.ts'

/** The images of one category, or all of them. The selection reaches across the pages. */
export function AlbumList({ album, categoryId }: { album: Album; categoryId: string }) {
  const { action, job, locked, selection, select } = album
  const { data, error, loading } = album.images
  const [dialog, open] = useState<AlbumDialog>()
  const shown = (data ?? []).filter((image) => !categoryId || image.categoryId === categoryId)
  const list = useLibrarySearch(shown, ({ name, tags }) => [name, ...tags], categoryId)
  const selected = new Set(selection)
  const isAllSelected = list.matching.every(({ id }) => selected.has(id))
  const label = categoryId ? (album.categoryName(categoryId) ?? '当前分类') : '全部'

  // Going back to another category empties the selection under an open dialog.
  if (selection.length === 0 && (dialog?.kind === 'batch' || dialog?.kind === 'describe')) {
    open(undefined)
  }

  const openForSelection = (kind: 'batch' | 'describe') =>
    action.run('', async () => {
      ensure(kind === 'batch' || !job.blocked, '图片描述任务尚未结束，请先恢复或等待完成')
      ensure(selection.length > 0, '请先选择需要处理的图片')
      open({ kind })
    })

  return (
    <Card>
      <div className="vyr-card-head">
        <SearchBox
          placeholder="搜索标签或名称..."
          ariaLabel="搜索标签或名称"
          disabled={action.busy}
          value={list.search.value}
          onChange={(text) => {
            list.search.onChange(text)
            select([])
          }}
        />
        {data && <span className="dense muted">{`${label} · ${shown.length} 张图片`}</span>}
        <div className="vyr-actions ml-auto">
          <Button icon="tag" disabled={locked} onClick={() => void openForSelection('batch')}>
            批量设置分类/标签
          </Button>
          <Button
            icon="sparkles"
            disabled={locked || job.busy}
            onClick={() => void openForSelection('describe')}
          >
            处理图片描述
          </Button>
        </div>
      </div>
      {loading && <ListSkeleton variant="grid" count={8} label="正在加载相册图片" />}
      {error && <LoadFailure text={error} onRetry={album.contents.reload} />}
      {data && !error && list.items.length === 0 && (
        <EmptyState
          icon="image"
          text={
            list.wanted ? '没有匹配的图片，请尝试其他标签或名称' : '还没有图片，点击上方按钮上传'
          }
        />
      )}
      {data && !error && list.items.length > 0 && (
        <>
          <div className="vyr-subbar">
            <CheckBox
              aria-label="选择当前结果中的全部图片"
              checked={isAllSelected}
              mixed={selection.length > 0 && !isAllSelected}
              disabled={locked}
              onChange={() => select(isAllSelected ? [] : list.matching.map(({ id }) => id))}
            >
              全选当前结果
            </CheckBox>
            <span className="soft" aria-live="polite">{`已选 ${selection.length} 张`}</span>
            <span className="cap muted ml-auto">维护素材类型、拍摄日期与地点</span>
            <Button
              small
              disabled={locked || selection.length === 0}
              onClick={() =>
                open({ kind: 'material', images: data.filter(({ id }) => selected.has(id)) })
              }
            >
              批量设置素材信息
            </Button>
          </div>
          <div className="vyr-media-grid is-album">
            {list.items.map((image) => (
              <AlbumImageCard
                key={image.id}
                image={image}
                category={album.categoryName(image.categoryId) ?? '未分类'}
                selected={selected.has(image.id)}
                disabled={locked}
                onToggle={() => select(toggleGroupSelection(selection, [image.id]))}
                onPreview={() => open({ kind: 'preview', image })}
                onEdit={() => open({ kind: 'material', images: [image] })}
                onDelete={() => void album.remove(image)}
              />
            ))}
          </div>
          <PagerBar {...list.pager} label="相册图片分页" unit="张图片" disabled={action.busy} />
        </>
      )}
      {dialog && <AlbumDialogs album={album} dialog={dialog} onChange={open} />}
    </Card>
  )
}
