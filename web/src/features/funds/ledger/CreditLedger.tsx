import type { LedgerEntry } from '../../../contracts/funds/ledger.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { describeLedgerEntry, type LedgerTexts } from './ledger-texts.ts'
import { LedgerList, type LedgerDialogProps } from './LedgerList.tsx'
import { useLedger, type Ledger } from './use-ledger.ts'

export function CreditLedgerList({ ledger }: { ledger: Ledger }) {
  return (
    <LedgerList
      ledger={ledger}
      subject="算力"
      placeholder="在当前页筛选算力类型、原因或金额"
      describe={describe}
      alsoSearched={({ held }) => [held]}
    />
  )
}

export function CreditDetailsDialog({ target, onClose }: LedgerDialogProps) {
  const ledger = useLedger('credit', target.id)
  return (
    <ModalDialog
      title={`算力明细 - ${target.username}`}
      closeLabel="关闭算力明细"
      width={820}
      closeOnBackdrop
      onClose={onClose}
    >
      <Card>
        <CreditLedgerList ledger={ledger} />
      </Card>
      <div className="vyr-feedback-actions">
        <Button onClick={onClose}>关闭</Button>
      </div>
    </ModalDialog>
  )
}

/** That nothing is reserved is only worth saying where the entry is about a reservation. */
function describe(entry: LedgerEntry): LedgerTexts {
  const texts = describeLedgerEntry(entry)
  const isAboutHeld = texts.direction === 'neutral' || entry.type === 'capture'
  return entry.heldBalance || isAboutHeld ? texts : { ...texts, held: '' }
}
