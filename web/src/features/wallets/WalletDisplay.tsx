import { Link } from 'react-router'
import { getSessionUser } from '../../session/session-store.ts'
import type { WalletAsset } from '../../session/wallet-refresh.ts'
import { IconButton } from '../../ui/controls/Button.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { formatAmount } from '../../contracts/funds/money.ts'
import { hasWallets, useWalletAsset } from './WalletProvider.tsx'

const WALLETS = {
  credit: {
    name: '算力余额',
    to: '/credits',
    icon: 'coins',
    sign: '',
    held: '预留 ',
    purpose: '用于内容生成等任务',
  },
  media: {
    name: '媒体余额',
    to: '/media-balance',
    icon: 'wallet',
    sign: '¥',
    held: '冻结 ¥',
    purpose: '用于媒体投稿',
  },
} as const

const FAILURE = '暂无法获取，点击刷新重试'

export interface WalletDisplayProps {
  /** Small rows, as in the sidebar. */
  compact?: boolean
  /** One icon per balance, as in the collapsed sidebar. */
  iconOnly?: boolean
  showCredit?: boolean
  mediaOnly?: boolean
}

/** The balances of the signed-in owner. */
export function WalletDisplay(props: WalletDisplayProps) {
  const { compact = false, iconOnly = false, showCredit = true, mediaOnly = false } = props
  if (!hasWallets(getSessionUser()?.role)) return null
  const assets: WalletAsset[] = mediaOnly || !showCredit ? ['media'] : ['credit', 'media']

  if (iconOnly) {
    return (
      <div className="grid gap-1" role="group" aria-label="账户余额快捷入口">
        {assets.map((asset) => (
          <WalletIcon key={asset} asset={asset} />
        ))}
      </div>
    )
  }
  const Wallet = compact ? WalletRow : WalletCard
  return (
    <div
      className={compact ? 'vyr-wallet' : 'vyr-card vyr-figures'}
      role="group"
      aria-label={mediaOnly ? '媒体账户余额' : '账户余额'}
    >
      {assets.map((asset) => (
        <Wallet key={asset} asset={asset} />
      ))}
    </div>
  )
}

interface WalletProps {
  asset: WalletAsset
}

function WalletIcon({ asset }: WalletProps) {
  const { name, to, icon, sign } = WALLETS[asset]
  const { data } = useWalletAsset(asset)
  const label = `${name}：${data ? sign + formatAmount(data.balance) : '查看明细'}`
  return (
    <Link to={to} className="vyr-icon-btn" aria-label={label} title={label}>
      <Icon name={icon} size={18} />
    </Link>
  )
}

function WalletRow({ asset }: WalletProps) {
  const { error } = useWalletAsset(asset)
  const note = useHeldBalance(asset)
  return (
    <div>
      <LedgerLink asset={asset} />
      <Balance asset={asset} whileLoading="…" />
      <RefreshButton asset={asset} />
      {(error || note) && <small className="cap">{error ? FAILURE : note}</small>}
    </div>
  )
}

function WalletCard({ asset }: WalletProps) {
  const { data, loading, error } = useWalletAsset(asset)
  const note = useHeldBalance(asset) || WALLETS[asset].purpose
  return (
    <div className="vyr-wallet-card">
      <LedgerLink asset={asset} />
      <RefreshButton asset={asset} />
      <Balance asset={asset} whileLoading="读取中…" />
      {error && <small>{FAILURE}</small>}
      {data && (
        <small>
          可用额度 · {note}
          {loading && ' · 正在刷新'}
        </small>
      )}
    </div>
  )
}

function LedgerLink({ asset }: WalletProps) {
  const { name, to } = WALLETS[asset]
  return (
    <Link to={to} aria-label={`查看${name}明细`}>
      {name}
    </Link>
  )
}

function Balance({ asset, whileLoading }: WalletProps & { whileLoading: string }) {
  const { name, sign } = WALLETS[asset]
  const { data, loading } = useWalletAsset(asset)
  const missing = loading ? whileLoading : '—'
  return (
    // Text without a role can't have a name: it would be read in place of the amount.
    <b role="group" aria-label={`可用${name}`}>
      {data ? sign + formatAmount(data.balance) : missing}
    </b>
  )
}

function RefreshButton({ asset }: WalletProps) {
  const { loading, reload } = useWalletAsset(asset)
  return (
    <IconButton
      icon="refresh-cw"
      iconSize={14}
      label={`刷新${WALLETS[asset].name}`}
      disabled={loading}
      onClick={reload}
    />
  )
}

/** Money promised to work or placements under way; empty when there is none. */
function useHeldBalance(asset: WalletAsset): string {
  const { data } = useWalletAsset(asset)
  return data && data.heldBalance > 0 ? WALLETS[asset].held + formatAmount(data.heldBalance) : ''
}
