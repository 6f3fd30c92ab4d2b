import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import type { AlbumImage } from './album-image.ts'
import { AlbumImageView } from './AlbumImageView.tsx'

interface PreviewDialogProps {
  image: AlbumImage
  locked: boolean
  onEdit: () => void
  onClose: () => void
}

export function PreviewDialog({ image, locked, onEdit, onClose }: PreviewDialogProps) {
  const { name, tags, description } = image
  return (
    <ModalDialog
      closeOnBackdrop
      title={`预览：${name}`}
      width={760}
      closeLabel="关闭相册弹窗"
      onClose={onClose}
    >
      <AlbumImageView preview image={image} />
      {tags.length > 0 && <p className="dense muted">{tags.join('、')}</p>}
      {description && <p className="vyr-feedback-message">{description}</p>}
      <div className="vyr-feedback-actions">
        <Button icon="pencil" disabled={locked} onClick={onEdit}>
          编辑素材信息
        </Button>
      </div>
    </ModalDialog>
  )
}
