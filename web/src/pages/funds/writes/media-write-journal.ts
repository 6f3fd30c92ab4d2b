import { OfficialMediaApi } from '../../../api/official-media.ts'
import { WriteJournal, type JournalTexts } from '../../../features/funds/write-journal.ts'
import { currentOwner } from '../../../session/owner.ts'
import { requestWalletRefresh } from '../../../session/wallet-refresh.ts'
import { useWriteJournal, type OpenJournal } from './use-write-journal.ts'
import { parseStoredAttempt, type MediaWriteAttempt } from './write-attempts.ts'
import {
  checkMediaWriteReceipt,
  parseStoredReceipt,
  type MediaWriteReceipt,
} from './write-receipts.ts'

const OTHER_SESSION = '操作所属会话已变化'
const NO_ANSWER = '网络连接中断，尚未收到操作结果。'

const TEXTS: JournalTexts = {
  unreadable: '无法读取待确认媒体操作，请先核对订单及资金流水；暂时不能发起新操作。',
  restored: '上次操作结果尚未确认，请重试原操作。',
  sessionEnded: OTHER_SESSION,
  otherActor: OTHER_SESSION,
  unsettled: '请先确认上一笔媒体操作结果',
  notSent: '无法暂存操作，请求尚未发送；请允许此标签页使用浏览器存储后重试',
  nothingToRetry: '没有待核对的媒体操作',
  notSettled: '结果尚未确认，请继续核对原操作',
  notCleared: '暂存结果未清除，请重试，不要重复提交',
  outcomeNotStored: '已收到结果，但暂存失败。关闭前请核对；刷新后继续核对同一笔操作。',
  serviceFailed: '服务暂时不可用，尚未确认操作结果。',
  noAnswer: NO_ANSWER,
  failed: NO_ANSWER,
}

/** The one media write that a user has under way in this tab, whichever page began it. */
export function useMediaWriteJournal(onSettled?: () => void) {
  return useWriteJournal(openJournal, onSettled)
}

export type MediaWrite = ReturnType<typeof useMediaWriteJournal>

const openJournal: OpenJournal<MediaWriteAttempt, MediaWriteReceipt> = (onChange) => {
  const owner = currentOwner()
  return new WriteJournal({
    owner,
    storage: sessionStorage,
    storageKey: `vyr-official-media-write:${encodeURIComponent(owner.userId)}`,
    texts: TEXTS,
    parseAttempt: (value) => parseStoredAttempt(value, owner.userId),
    parseReceipt: checkMediaWriteReceipt,
    parseStoredReceipt,
    send,
    onChange: (view) => {
      onChange(view)
      const { record, phase } = view
      // Also in doubt: the money may be frozen, and nobody shall plan with it.
      if (record && phase !== 'submitting' && movesOwnMoney(record.attempt)) {
        requestWalletRefresh(owner, ['media'])
      }
    },
  })
}

function send(attempt: MediaWriteAttempt, signal: AbortSignal): Promise<unknown> {
  if (attempt.kind === 'submit') {
    const { quoteId, remark, sourceUrl, requestId } = attempt
    return OfficialMediaApi.submit({ quoteId, remark, sourceUrl }, requestId, signal)
  }
  const post =
    attempt.kind === 'action' ? OfficialMediaApi.action : OfficialMediaApi.supplierCommand
  return post(attempt.itemId, attempt.body, attempt.requestId, signal)
}

function movesOwnMoney(attempt: MediaWriteAttempt): boolean {
  if (attempt.kind === 'action') return attempt.ownerId === attempt.actorId
  return attempt.kind === 'submit'
}
