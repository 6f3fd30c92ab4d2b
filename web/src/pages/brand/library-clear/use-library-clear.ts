import { useState } from 'react'
import { runAttempt, type Attempt, type AttemptRules } from '../../../api/attempt.ts'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { errorMessage } from '../../../api/replies.ts'
import { ApiError } from '../../../api/request.ts'
import {
  buildWordLibraryClear,
  CLEAR_CONFIRMATION,
  type WordLibraryClear,
  type WordLibraryClearPreview,
  type WordLibraryClearReceipt,
  type WordLibraryCounts,
} from '../../../contracts/brand/word-library.ts'
import { ensure } from '../../../contracts/readers.ts'
import type { WordLibraryScope } from '../../../domain/brand-data.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { currentOwner } from '../../../session/owner.ts'
import { readTabRecord, writeTabRecord } from '../../../session/tab-storage.ts'
import { type Touched, useAction } from '../../../ui/hooks/use-action.ts'

const UNSETTLED = '清空结果暂未确认，请点击“核对原清空操作”。不会清理后来新增的词条。'
const NOT_STORED = {
  first: '浏览器无法保存清空记录，尚未发送清空请求。请允许本网站存储或释放存储空间后重试。',
  again: '浏览器无法保存核对记录，本次核对请求尚未发送。请允许本网站存储后重试，上次结果仍待核对。',
}

/**
 * Previews and clears a word library. A clear whose outcome is unknown stays pending, also through a
 * reload, and sending the same request again is the only way on.
 */
export function useLibraryClear(
  initialScope: WordLibraryScope,
  lists: readonly Touched[],
  onCleared: () => void,
) {
  const { userId } = currentOwner()
  const storageKey = `vyr-word-library-clear:v1:${userId}`
  const action = useAction(lists)
  const [pending, setPending] = useState(() => readTabRecord(storageKey, buildWordLibraryClear))
  const [scope, setScope] = useState(initialScope)
  const [preview, setPreview] = useState<WordLibraryClearPreview>()
  const [receipt, setReceipt] = useState<WordLibraryClearReceipt>()
  const [typed, setTyped] = useState('')

  const look = (wanted: WordLibraryScope) =>
    action.look('读取清空范围失败，请重试', async (step) => {
      setScope(wanted)
      setPreview(undefined)
      setReceipt(undefined)
      setTyped('')
      const reply = await step(() =>
        ConsoleApi.wordLibraryClearPreview(wanted).catch(explainAbsence),
      )
      ensure(
        reply.ownerId === userId && reply.scope === wanted,
        '预览不属于当前账号或范围，请重新打开',
      )
      setPreview(reply)
    })

  const send = (request: WordLibraryClear) =>
    action.run('清空未执行，请重新预览', async (step, signal) => {
      ensure(writeTabRecord(storageKey, request), pending ? NOT_STORED.again : NOT_STORED.first)
      setPreview(undefined)
      setTyped('')
      try {
        setReceipt(await runAttempt(step, { key: request.requestId }, 'send', rulesFor(request)))
      } catch (error) {
        if (signal.aborted || isDefiniteRefusal(error)) throw error
        throw new Error(UNSETTLED + errorMessage(error, ''), { cause: error })
      }
      for (const { reload } of lists) reload()
      onCleared()
    })

  const rulesFor = (request: WordLibraryClear): AttemptRules<Attempt, WordLibraryClearReceipt> => ({
    keep(attempt) {
      setPending(attempt && request)
      if (!attempt) writeTabRecord(storageKey, undefined)
    },
    send: () => ConsoleApi.clearWordLibrary(request),
    isPending(_attempt, answer) {
      const isOwn = answer.requestId === request.requestId && answer.scope === request.scope
      ensure(isOwn, '清空回执不匹配，请核对原操作')
      return false
    },
  })

  const isReady = preview !== undefined && sumOf(preview.counts) > 0 && !preview.blockers.length
  const isConfirmed = isReady && typed === CLEAR_CONFIRMATION
  const confirm = () => {
    if (pending) void send(pending)
    else if (isConfirmed) {
      const { version } = preview
      void send({ scope, version, requestId: newRequestId(), confirmation: CLEAR_CONFIRMATION })
    }
  }

  return {
    busy: action.busy,
    message: action.message,
    isPending: pending !== undefined,
    scope: pending?.scope ?? scope,
    preview,
    receipt,
    /** Something is there to clear, and nothing stands in the way. */
    isReady,
    typed,
    setTyped,
    mayConfirm: pending !== undefined || isConfirmed,
    look: (wanted: WordLibraryScope) => void look(wanted),
    confirm,
  }
}

export function sumOf({ keywords, questions, prefixes, suffixes }: WordLibraryCounts): number {
  return keywords + questions + prefixes + suffixes
}

function explainAbsence(error: unknown): never {
  const isAbsent = error instanceof ApiError && error.status === 404
  throw isAbsent ? new Error('当前服务端尚未支持清空词库，请更新后再使用。') : error
}
