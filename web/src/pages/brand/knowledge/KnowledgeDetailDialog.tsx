import type { KnowledgeRecord } from '../../../contracts/brand/knowledge.ts'
import { knowledgeCategoryLabel } from '../../../domain/brand-data.ts'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { KnowledgeImageList } from './KnowledgeImageList.tsx'

interface KnowledgeDetailDialogProps {
  item: KnowledgeRecord
  onClose: () => void
}

export function KnowledgeDetailDialog({ item, onClose }: KnowledgeDetailDialogProps) {
  return (
    <ModalDialog
      closeOnBackdrop
      width={720}
      topic={knowledgeCategoryLabel(item.category)}
      title={item.title}
      aria-labelledby={undefined}
      aria-label={`查看知识：${item.title}`}
      closeLabel="关闭知识详情"
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-4">
        <p className="vyr-reading">{item.content}</p>
        <KnowledgeImageList images={item.imageUrls} />
        {item.source && <p className="cap muted wrap-anywhere">来源：{item.source}</p>}
      </div>
    </ModalDialog>
  )
}
