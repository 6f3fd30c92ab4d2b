import { MediaLedgerPanel } from '../../features/funds/ledger/MediaLedger.tsx'
import { useLedger } from '../../features/funds/ledger/use-ledger.ts'
import { useWalletAsset } from '../../features/wallets/WalletProvider.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { BalanceCard } from './BalanceCard.tsx'
import { yuan } from './media-widgets.tsx'

export function MediaBalancePage() {
  const wallet = useWalletAsset('media')
  const ledger = useLedger('media')

  const reload = () => {
    wallet.reload()
    ledger.reload()
  }

  return (
    <>
      <PageHeader
        title="媒体余额明细"
        description="记录媒体投稿扣款、失败退款和上级划拨流水"
        actions={
          <Button icon="refresh-cw" onClick={reload}>
            刷新
          </Button>
        }
      />
      <BalanceCard
        label="当前媒体余额"
        wallet={wallet}
        format={yuan}
        note={wallet.data ? `冻结余额 ${yuan(wallet.data.heldBalance)}，暂不可使用` : ''}
        onRetry={wallet.reload}
      />
      <MediaLedgerPanel ledger={ledger} />
    </>
  )
}
