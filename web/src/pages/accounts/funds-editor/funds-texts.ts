import type { FundsAction } from '../../../api/calls/funds.ts'
import { formatAmount } from '../../../contracts/funds/money.ts'
import type { FundsAttempt } from '../../../features/funds/funds-attempt.ts'
import type { WalletAsset } from '../../../session/wallet-refresh.ts'

export const ASSET_TEXTS = {
  credit: { unit: '算力', word: '算力', deducted: '算力' },
  media: { unit: '元', word: '媒体余额', deducted: '媒体额度' },
} as const

export const ACTION_HINTS: Readonly<Record<FundsAction, string>> = {
  recharge: '平台充值不扣减本人算力。',
  deduct: '仅扣减目标账号可用算力，冻结额度不受影响。',
  'media-grant': '人工调整平台内的媒体额度，不代表支付到账；不修改账号有效期。',
  'media-deduct': '仅扣减目标账号可用媒体额度，冻结额度不受影响。',
  'media-transfer': '将从本人账户转出同额媒体余额。',
}

export function assetOf(action: FundsAction): WalletAsset {
  return action === 'recharge' || action === 'deduct' ? 'credit' : 'media'
}

export function amountWithUnit(amount: unknown, asset: WalletAsset): string {
  return `${formatAmount(amount)} ${ASSET_TEXTS[asset].unit}`
}

export function fundsConfirmLabel({ action, kind }: FundsAttempt): string {
  if (action === 'media-transfer') return '确认转账'
  if (action === 'media-grant') return '确认额度入账'
  return { deduct: '确认扣减', grant: '确认充值', transfer: '确认分配' }[kind]
}

export function describeSource({ kind, asset }: FundsAttempt, actorName: string): string {
  const { word, deducted } = ASSET_TEXTS[asset]
  if (kind === 'deduct') return `扣减目标账号可用${deducted}`
  if (kind === 'transfer') return `从本人「${actorName}」转出同额${word}`
  return asset === 'media'
    ? '平台人工调整媒体额度，不代表已收到款项'
    : '平台直接充值，不扣减本人余额'
}
