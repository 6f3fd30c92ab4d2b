import type { WalletState } from '../../features/wallets/wallet-reader.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { Stat } from '../../ui/status/Stat.tsx'
import { ErrorNotice } from './media-widgets.tsx'

interface BalanceCardProps {
  label: string
  wallet: WalletState
  format: (balance: number) => string
  note: string
  onRetry: () => void
}

export function BalanceCard({ label, wallet, format, note, onRetry }: BalanceCardProps) {
  const { data, loading, error } = wallet
  const unread = loading ? '读取中…' : undefined
  return (
    <Card className="flex flex-wrap items-center justify-between gap-x-6 pr-4" aria-label={label}>
      <Stat label={label} value={data ? format(data.balance) : unread} note={note} />
      {data && loading && (
        <span className="muted cap" role="status">
          正在刷新余额…
        </span>
      )}
      <ErrorNotice message={error} onRetry={onRetry} />
    </Card>
  )
}
