import { ConsoleApi } from '../../../api/index.ts'
import { parseUserRecord, type UserRecord } from '../../../contracts/accounts/user-record.ts'
import { parseAmountCents } from '../../../contracts/funds/money.ts'
import { ensure, listOf, recordOf, text, whole } from '../../../contracts/readers.ts'
import {
  buildFundsAttempt,
  type FundsAttempt,
  type FundsInput,
} from '../../../features/funds/funds-attempt.ts'
import { parseWalletSnapshot } from '../../../features/wallets/wallet-snapshot.ts'
import type { WalletAsset } from '../../../session/wallet-refresh.ts'
import { isActive } from '../shared/account-list.ts'
import { ASSET_TEXTS } from './funds-texts.ts'

/** What an operation is checked against, read afresh: the directory's row may be old. */
export interface FundsContext {
  target: UserRecord
  /** Available balances. */
  own: Record<WalletAsset, number>
  ofTarget: Record<WalletAsset, number | undefined>
  expiryOptions: { days: number; label: string }[]
}

const areExpiryOptions = listOf(recordOf({ days: whole(1, 36_500), label: text() }))

export async function loadFundsContext(
  actor: UserRecord,
  targetId: string | undefined,
  signal: AbortSignal,
): Promise<FundsContext> {
  const [directory, credit, media, expiryOptions, me] = await Promise.all([
    ConsoleApi.accountDirectory(signal),
    ConsoleApi.accountFundsBalance('credit', signal),
    ConsoleApi.accountFundsBalance('media', signal),
    ConsoleApi.expiryOptions(signal),
    ConsoleApi.me({ retainSession: true, signal }).then(parseUserRecord),
  ])
  const target = directory.accounts.find(({ id }) => id === targetId)
  ensure(target !== undefined, '目标账号不在当前可管理范围内，请刷新账号目录后确认')
  ensure(me?.id === actor.id && me.role === actor.role, '当前登录账号已变化，请重新进入账号中心')
  ensure(areExpiryOptions(expiryOptions), '有效期选项加载失败')
  return {
    target,
    own: {
      credit: parseWalletSnapshot(credit, 'credit', actor.id).balance,
      media: parseWalletSnapshot(media, 'media', actor.id).balance,
    },
    ofTarget: { credit: target.creditBalance, media: target.mediaBalance },
    expiryOptions,
  }
}

/** Freezes the form under a new request id. Throws what the service would refuse anyway. */
export function prepareFundsAttempt(
  actor: UserRecord,
  context: FundsContext | undefined,
  input: FundsInput,
): FundsAttempt {
  ensure(context !== undefined, '请先加载当前账号和余额')
  const { target, own, ofTarget } = context
  const attempt = buildFundsAttempt(actor, target, input)
  const { kind, asset, amount, expiryDays } = attempt
  const covers = (balance = 0) => parseAmountCents(amount) <= parseAmountCents(balance, true)

  if (kind === 'transfer') {
    ensure(isActive(target), '目标账号已停用，请先启用账号')
    const willBeValid = expiryDays !== undefined || Date.parse(target.expiresAt ?? '') > Date.now()
    ensure(willBeValid, '目标账号已到期，请先设置有效期或随算力分配一并设置')
    ensure(covers(own[asset]), `本人的可用${ASSET_TEXTS[asset].word}不足`)
  }
  if (kind === 'deduct') {
    ensure(covers(ofTarget[asset]), `目标账号的可用${ASSET_TEXTS[asset].deducted}不足`)
  }
  return attempt
}
