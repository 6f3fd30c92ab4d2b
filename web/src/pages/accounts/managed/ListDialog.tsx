import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'

interface ListDialogProps {
  title: string
  /** Stands above the list: a line of text, a search. */
  head: ReactNode
  source: Omit<Resource<unknown>, 'replace'>
  onClose: () => void
  /** Shown once the source has been read. */
  children: ReactNode
}

/** A dialog that only shows a list. */
export function ListDialog({ title, head, source, onClose, children }: ListDialogProps) {
  return (
    <ModalDialog title={title} width={820} closeLabel="关闭" closeOnBackdrop onClose={onClose}>
      <div className="vyr-actions soft dense justify-between empty:hidden">{head}</div>
      <Card className="overflow-clip">
        {source.loading && <ListSkeleton />}
        {source.error && <LoadFailure text={source.error} onRetry={source.reload} />}
        {!source.loading && !source.error && children}
      </Card>
      <div className="vyr-feedback-actions">
        <Button onClick={onClose}>关闭</Button>
      </div>
    </ModalDialog>
  )
}
