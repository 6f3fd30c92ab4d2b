import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { formatBytes } from '../../domain/text/format-bytes.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { FilePicker } from '../../ui/files/FilePicker.tsx'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { Note } from '../../ui/status/Note.tsx'
import { AlbumList } from './album/AlbumList.tsx'
import { DescriptionPanel } from './album/descriptions/DescriptionPanel.tsx'
import { ALBUM_ACCEPT } from './album/upload-batch.ts'
import { useAlbum, type Album } from './album/use-album.ts'
import type { Capacity } from './storage/capacity.ts'
import { CapacityLine } from './storage/CapacityLine.tsx'

export function AlbumPage() {
  // No selection, batch or paid request may pass from one user to the next.
  return <AlbumView key={useSessionIdentity()} />
}

function AlbumView() {
  const [query] = useSearchParams()
  const categoryId = query.get('category') ?? ''
  const album = useAlbum()
  const { images, capacity, categories, action } = album
  const isUploading = action.running === 'upload'

  const [shownCategoryId, setShownCategoryId] = useState(categoryId)
  if (shownCategoryId !== categoryId) {
    setShownCategoryId(categoryId)
    album.select([])
  }

  return (
    <>
      <PageHeader
        title="企业相册"
        description="上传管理企业图片素材，文章生成时自动配图"
        actions={
          <FilePicker
            multiple
            kind="primary"
            inputId="album-file"
            accept={ALBUM_ACCEPT}
            disabled={album.locked}
            busy={isUploading}
            onPick={(files) => void album.upload(files, categoryId)}
          >
            {isUploading ? '上传中...' : '上传图片'}
          </FilePicker>
        }
      />
      <CapacityLine
        data-album-capacity
        capacity={capacity.data}
        describe={describeCapacity}
        purge={
          <Button
            small
            data-album-recycle-purge
            disabled={album.locked}
            onClick={() => void album.purge()}
          >
            物理回收无引用文件
          </Button>
        }
      />
      <InlineMessage
        ok={false}
        text={images.error ? '' : categories.error || capacity.error}
        onReadAgain={album.contents.reload}
      />
      <DescriptionPanel job={album.job} />
      <RetryBar album={album} />
      <AlbumList album={album} categoryId={categoryId} />
      {album.question}
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
    </>
  )
}

function RetryBar({ album }: { album: Album }) {
  const { pendingBatch: batch } = album
  if (!batch || album.action.busy) return null
  const category = album.categoryName(batch.categoryId) ?? '默认'
  return (
    <Note tone="warning" className="items-center">
      <div className="vyr-actions">
        <span className="mr-2">{`待重试：${batch.files.length} 张图片 · ${category}`}</span>
        <Button small onClick={() => void album.retryUpload(batch)}>
          重试上传
        </Button>
        <Button small kind="quiet" onClick={album.dropBatch}>
          取消重试
        </Button>
      </div>
    </Note>
  )
}

function describeCapacity(capacity: Capacity): string {
  const { usedBytes, maxBytes, softDeletedCount, reclaimableCount } = capacity
  const files = `${capacity.usedFiles}/${capacity.maxFiles} 个文件`
  let text = `账号软配额 ${formatBytes(usedBytes)} / ${formatBytes(maxBytes)} · ${files} · ${capacity.liveImages} 张在库（已删除不计入）`
  if (softDeletedCount > 0) text += ` · 软删除 ${softDeletedCount} 张`
  if (reclaimableCount > 0) {
    const estimate = formatBytes(capacity.reclaimableBytesEstimate)
    text += `（约 ${reclaimableCount} 张可物理回收预览，估 ${estimate}；引用中保留 ${capacity.retainedSoftDeletedCount}）`
  }
  return text
}
