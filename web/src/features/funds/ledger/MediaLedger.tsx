import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { describeMediaLedgerEntry } from './ledger-texts.ts'
import { LedgerList, type LedgerDialogProps } from './LedgerList.tsx'
import { useLedger, type Ledger } from './use-ledger.ts'

export function MediaLedgerPanel({ ledger }: { ledger: Ledger }) {
  return (
    <Card title="收支明细" actions={<span className="muted cap">按发生时间倒序</span>}>
      <LedgerList
        ledger={ledger}
        subject="媒体余额"
        placeholder="在当前页筛选收支类型、原因或金额"
        describe={describeMediaLedgerEntry}
        // Every entry tells the held balance, so its words would find them all.
        alsoSearched={({ changes }) => changes}
        neutralIcon="coins"
      />
    </Card>
  )
}

export function MediaDetailsDialog({ target, onClose }: LedgerDialogProps) {
  const ledger = useLedger('media', target.id)
  const title = `媒体余额明细 - ${target.username}`
  return (
    <ModalDialog
      title={title}
      closeLabel={`关闭${title}`}
      width={820}
      closeOnBackdrop
      onClose={onClose}
    >
      <MediaLedgerPanel key={target.id} ledger={ledger} />
    </ModalDialog>
  )
}
