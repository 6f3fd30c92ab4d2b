/*
 * Binds the general write journal to funds operations by supplying the user-facing texts, the
 * parsers and a storage key per account. Storing, sending and retrying stay in the base class, so
 * the subclass adds no behaviour of its own.
 */
import type { Owner } from '../../session/owner.ts'
import {
  parseFundsAttempt,
  parseFundsReceipt,
  type FundsAttempt,
  type FundsReceipt,
} from './funds-attempt.ts'
import { WriteJournal, type JournalTexts, type WriteJournalOptions } from './write-journal.ts'

const TEXTS: JournalTexts = {
  unreadable: '无法读取此账号暂存的资金操作，请先核对资金流水；暂时不能发起新操作。',
  restored: '上次操作的结果尚未确认，请手动核对并重试原操作。',
  sessionEnded: '资金操作所属会话已结束',
  otherActor: '资金操作所属账号不一致',
  unsettled: '请先确认上一笔资金操作的结果',
  notSent: '无法保存待确认操作，资金请求尚未发送；请确认此标签页允许浏览器存储后重试。',
  nothingToRetry: '当前没有需要重试的资金操作',
  notSettled: '结果尚未确认，请继续核对原操作',
  notCleared: '暂存记录尚未清除，请重试确认，不要重复发起资金操作。',
  outcomeNotStored:
    '操作结果已收到，但未能保存到此标签页。关闭前请完成确认；刷新后可凭原操作再次核对。',
  serviceFailed: '服务暂时不可用。',
  noAnswer: '网络连接中断，尚未收到操作结果。',
  failed: '资金请求未能完成',
}

export type PendingFundsOptions = { owner: Owner } & Pick<
  WriteJournalOptions<FundsAttempt, FundsReceipt>,
  'storage' | 'send' | 'onChange'
>

/** The one funds operation that an account has under way in a browser tab. */
export class PendingFundsOperation extends WriteJournal<FundsAttempt, FundsReceipt> {
  constructor(options: PendingFundsOptions) {
    const { userId } = options.owner
    // The base constructor already restores the stored record through these parsers, so creating
    // this object throws the `unreadable` text when that record can't be parsed.
    super({
      ...options,
      storageKey: `vyr-account-funds:${encodeURIComponent(userId)}`,
      texts: TEXTS,
      // The journal passes only the value, so the user id comes from the closure.
      parseAttempt: (value) => parseFundsAttempt(value, userId),
      parseReceipt: parseFundsReceipt,
    })
  }
}
