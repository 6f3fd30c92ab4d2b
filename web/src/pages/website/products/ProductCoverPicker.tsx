import type { WebsiteProduct } from '../../../contracts/website/products.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import type { AlbumView, AlbumViewImage } from '../../../features/album/album-view.ts'
import { AlbumPicker } from '../../../features/album/AlbumPicker.tsx'

const TEXTS = {
  search: '搜索图片名称',
  searchLabel: '搜索封面图片',
  pager: '封面图片分页',
  unit: '张图片',
  noMatch: '该条件下暂无匹配图片',
  empty: '企业相册暂无图片，请先在企业相册上传',
}

interface ProductCoverPickerProps {
  row: WebsiteProduct
  album: AlbumView | undefined
  onClose: () => void
  /** Without an image the cover is cleared. */
  onPick: (image?: AlbumViewImage) => void
}

export function ProductCoverPicker({ row, album, onClose, onPick }: ProductCoverPickerProps) {
  const label = `为「${row.name || '产品'}」选择封面`
  return (
    <ModalDialog
      closeOnBackdrop
      title="从相册选择产品封面"
      topic={label}
      aria-label={label}
      aria-labelledby={undefined}
      closeLabel="关闭封面选择"
      width={760}
      onClose={onClose}
    >
      <AlbumPicker
        album={{ data: album }}
        selectedId={row.coverImageId}
        texts={TEXTS}
        onPick={onPick}
      />
      <div className="vyr-feedback-actions">
        {row.coverImageId && <Button onClick={() => onPick()}>清除封面</Button>}
        <Button onClick={onClose}>取消</Button>
      </div>
    </ModalDialog>
  )
}
