import { isRecord } from '#bridge/shapes.ts'
import { ConsoleApi } from '../../api/index.ts'
import { text, textOr } from '../../contracts/readers.ts'
import { Ring } from '../../ui/controls/Button.tsx'
import { EmptyState } from '../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { ModalDialog } from '../../ui/dialogs/ModalDialog.tsx'
import { useResource } from '../../ui/hooks/use-resource.ts'

export interface AlbumImage {
  id: string
  url: string
  name: string
}

interface AlbumImagePickerProps {
  onChoose: (image: AlbumImage) => void
  onClose: () => void
}

/** Offers the images of the enterprise album for an article's body. */
export function AlbumImagePicker({ onChoose, onClose }: AlbumImagePickerProps) {
  const album = useResource('album', async () => readStoredImages(await ConsoleApi.albumList()))

  return (
    <ModalDialog
      title="选择正文配图"
      className="vyr-article-picker vyr-article-picker-panel"
      headingClassName="vyr-article-picker-head"
      width={760}
      closeLabel="关闭"
      onClose={onClose}
    >
      <p className="soft dense">
        只能使用本站相册图片；发布时正文图片合计不超过 8 MiB，最多 20 张。
      </p>
      {album.loading && (
        <p className="soft" role="status">
          <Ring /> 正在读取相册…
        </p>
      )}
      {album.error && <InlineMessage ok={false} text="无法读取相册图片，请稍后重试" />}
      {album.data?.length === 0 && (
        <EmptyState icon="image" text="相册里还没有可用图片，请先在「企业相册」上传。" />
      )}
      <div className="vyr-article-picker-grid">
        {album.data?.map((image) => (
          <button
            key={image.id}
            type="button"
            title={image.name}
            aria-label={`插入图片 ${image.name}`}
            onClick={() => onChoose(image)}
          >
            <img src={image.url} alt="" loading="lazy" />
            <span>{image.name}</span>
          </button>
        ))}
      </div>
    </ModalDialog>
  )
}

/** Articles may only hold images that the service itself stores. */
function readStoredImages(reply: unknown): AlbumImage[] {
  const entries: unknown[] = Array.isArray(reply) ? reply : []
  return entries.flatMap((entry) => {
    if (!isRecord(entry) || !text()(entry.url) || !entry.url.startsWith('/uploads/')) return []
    return { id: textOr(entry.id, entry.url), url: entry.url, name: textOr(entry.name, '') }
  })
}
