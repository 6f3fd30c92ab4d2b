import { useEffect, useEffectEvent } from 'react'
import { CreditLedgerList } from '../../features/funds/ledger/CreditLedger.tsx'
import { formatLedgerNumber } from '../../features/funds/ledger/ledger-texts.ts'
import { useLedger } from '../../features/funds/ledger/use-ledger.ts'
import { useWalletAsset } from '../../features/wallets/WalletProvider.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { BalanceCard } from './BalanceCard.tsx'

export function CreditsPage() {
  const wallet = useWalletAsset('credit')
  const ledger = useLedger('credit')
  const held = wallet.data?.heldBalance ?? 0

  // Work under way costs credits, and each of its entries tells the balance that it has left.
  const keepUp = useEffectEvent(wallet.reloadIfAged)
  useEffect(() => {
    if (ledger.data) keepUp()
  }, [ledger.data])

  const reload = () => {
    wallet.reload()
    ledger.reload()
  }

  return (
    <>
      <PageHeader
        title="算力管理"
        actions={
          <Button icon="refresh-cw" disabled={wallet.loading} onClick={reload}>
            刷新余额与明细
          </Button>
        }
      />
      <BalanceCard
        label="当前算力余额"
        wallet={wallet}
        format={formatLedgerNumber}
        note={held > 0 ? `预留算力 ${formatLedgerNumber(held)}，暂不可使用` : ''}
        onRetry={reload}
      />
      <Card title="算力明细">
        <CreditLedgerList ledger={{ ...ledger, reload }} />
      </Card>
    </>
  )
}
