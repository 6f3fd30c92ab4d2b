import { useState } from 'react'
import { useNavigate } from 'react-router'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { isRefusedWith } from '../../../api/replies.ts'
import type { KnowledgeExtraction, KnowledgeItem } from '../../../contracts/brand/knowledge.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { SESSION_USER } from '../../../features/account/session-refresh.ts'
import { useCreditCosts } from '../../../features/prices/credit-costs.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import { currentOwner } from '../../../session/owner.ts'
import { writeTabRecord } from '../../../session/tab-storage.ts'
import { type Action, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { useStoredDraft } from '../../../ui/hooks/use-stored-draft.ts'
import {
  EMPTY_KNOWLEDGE_DRAFT,
  parseKnowledgeDraft,
  sendKnowledgeDraft,
  type KnowledgeDraft,
} from './knowledge-draft.ts'

const UNSETTLED = '保存结果暂未确认，请检查网络后继续保存，不会重复扣费'

export type KnowledgeEditor = ReturnType<typeof useKnowledgeEditor>

/** The draft of one item (`editId`) or of a new one (""), and what can be done with it. */
export function useKnowledgeEditor(editId: string) {
  const navigate = useNavigate()
  const price = useCreditCosts().knowledge
  const action = useAction([SESSION_USER])
  const [conflict, setConflict] = useState(false)
  const [warnings, setWarnings] = useState<string[]>([])

  const storageKey = `vyr:knowledge-draft:${currentOwner().userId}:${editId || 'new'}`
  const stored = useStoredDraft(storageKey, (value) =>
    value === undefined ? undefined : parseKnowledgeDraft(value),
  )
  // A stored draft keeps the version that it began with, so the item is not read again.
  const [readsItem] = useState(editId !== '' && !stored.draft)
  const item = useResource(editId, () => ConsoleApi.knowledgeById(editId), {
    enabled: readsItem,
    failure: '未找到该知识，可能已删除或不属于当前账号',
  })
  const untouched = {
    ...EMPTY_KNOWLEDGE_DRAFT,
    ...item.data,
    expectedUpdatedAt: item.data?.updatedAt,
  }
  const draft: KnowledgeDraft = stored.draft ?? untouched
  const isLoaded = !readsItem || item.data !== undefined
  const change = (changes: Partial<KnowledgeDraft>) =>
    stored.update((last) => ({ ...(last ?? untouched), ...changes }))

  const leave = () => {
    if (!stored.latest()?.requestId) writeTabRecord(storageKey, undefined)
    void navigate('/brand-knowledge')
  }

  const save: Action = async (step, signal) => {
    const { requestId = newRequestId(), expectedCost = price } = draft
    const send = async () => {
      const saved = await sendKnowledgeDraft({ ...draft, requestId, expectedCost }, editId)
      // Also when the editor has been left meanwhile.
      writeTabRecord(storageKey, undefined)
      return saved
    }
    try {
      await runPaidAttempt(step, { key: requestId }, 'send', {
        keep: (kept) => change({ requestId: kept?.key, expectedCost: kept && expectedCost }),
        send,
        isPending: () => false,
        isRefusal: (error) =>
          isDefiniteRefusal(error) || error.details.code === 'KNOWLEDGE_PRICE_CHANGED',
      })
    } catch (error) {
      if (!signal.aborted) setConflict(isRefusedWith(error, 'knowledge_changed'))
      throw error
    }
    leave()
  }

  const extract = (read: () => Promise<KnowledgeExtraction>) =>
    action.look(
      '内容提取失败',
      async (step) => {
        setWarnings([])
        const { warnings: found, ...fields } = await step(read)
        change({ ...fields, preview: true })
        setWarnings(found)
      },
      'extract',
    )

  /** A change of the draft that the message line tells of. */
  const announce = (changes: Partial<KnowledgeDraft>, text: string) =>
    void action.run('', async () => {
      change(changes)
      setWarnings([])
      return text
    })

  return {
    draft,
    price,
    action,
    warnings,
    conflict,
    isLoaded,
    item,
    isUnstored: stored.unsaved,
    /** While the outcome of a save is open, the draft must stay as it was sent. */
    locked: !isLoaded || action.busy || draft.requestId !== undefined,
    change,
    leave,
    extract,
    save: () => void action.run(UNSETTLED, save, 'save'),
    applySnapshot: (snapshot: Partial<KnowledgeItem>) =>
      announce(snapshot, '已填入企业资料快照，尚未保存或扣费。请核对内容并关联需要使用的相册。'),
    acceptVersion: (expectedUpdatedAt: string) => {
      setConflict(false)
      announce({ expectedUpdatedAt }, '已确认最新版本，请在下方草稿中合并需要保留的内容后保存。')
    },
  }
}
