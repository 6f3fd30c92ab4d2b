import { isText } from '#bridge/shapes.ts'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import type { ApiError } from '../../../api/request.ts'
import { parseMediaResource } from '../../../contracts/official-media/catalog.ts'
import { MEDIA_INVALID, readName } from '../../../contracts/official-media/fields.ts'
import { ensure, requireObject } from '../../../contracts/readers.ts'
import { WriteJournal, type JournalTexts } from '../../../features/funds/write-journal.ts'
import { currentOwner } from '../../../session/owner.ts'
import { useWriteJournal, type OpenJournal } from '../writes/use-write-journal.ts'
import { holdsDraft, validateResourceDraft, type ResourceDraft } from './resource-draft.ts'

interface SaveAttempt {
  actorId: string
  /** Null for a new medium. */
  resourceId: string | null
  body: ResourceDraft
}

interface SaveReceipt {
  resourceId: string
}

const OTHER_SESSION = '目录操作所属会话已变化'
const NO_ANSWER = '连接中断，目录保存结果尚未确认'
const NOT_SETTLED = '请先刷新并核对目录保存结果'

const TEXTS: JournalTexts = {
  unreadable: '无法读取目录保存状态，请核对目录后恢复浏览器存储；暂不能新增媒体。',
  restored: '上次目录保存结果尚未确认，请先刷新并核对目录。',
  sessionEnded: OTHER_SESSION,
  otherActor: OTHER_SESSION,
  unsettled: '请先核对上一笔目录保存',
  notSent: '无法暂存目录保存，请求尚未发送',
  nothingToRetry: '没有待核对目录保存',
  notSettled: NOT_SETTLED,
  notCleared: NOT_SETTLED,
  outcomeNotStored: '目录结果已收到但暂存失败，刷新后请先核对目录。',
  noAnswer: NO_ANSWER,
  failed: NO_ANSWER,
}

/** The one save of a medium that the administrator has under way in this tab. */
export function useResourceJournal(onSettled: () => void) {
  return useWriteJournal(openJournal, onSettled)
}

export type ResourceSave = ReturnType<typeof useResourceJournal>
export type SaveRecord = NonNullable<ResourceSave['record']>

/** Saves carry no request id. Its version protects an edit, but a new medium would be made twice. */
class MediaResourceJournal extends WriteJournal<SaveAttempt, SaveReceipt> {
  override async retry(): Promise<void> {
    const isNew = this.view().record?.attempt.resourceId === null
    ensure(!isNew, '新增媒体结果不明，不能重复提交；请先刷新核对目录')
    await super.retry()
  }

  protected override isRefusal(failure: unknown): failure is ApiError {
    // A save costs nothing, so a 402 is not the catalogue's answer.
    return super.isRefusal(failure) && failure.status !== 402
  }
}

const openJournal: OpenJournal<SaveAttempt, SaveReceipt> = (onChange) => {
  const owner = currentOwner()
  return new MediaResourceJournal({
    owner,
    storage: sessionStorage,
    storageKey: `vyr-media-resource-write:${encodeURIComponent(owner.userId)}`,
    texts: TEXTS,
    parseAttempt: (value) => parseStoredSave(value, owner.userId),
    parseReceipt: checkSaveReceipt,
    parseStoredReceipt: (value) => ({
      resourceId: readName(requireObject(value, MEDIA_INVALID).resourceId),
    }),
    send: ({ resourceId, body }, signal) => OfficialMediaApi.saveResource(resourceId, body, signal),
    onChange,
  })
}

function parseStoredSave(value: unknown, actorId: string): SaveAttempt {
  const stored = requireObject(value, MEDIA_INVALID)
  const { resourceId } = stored
  ensure(
    stored.actorId === actorId && (resourceId === null || isText(resourceId, 1, 100)),
    '目录保存所属账号无效',
  )
  const draft = requireObject(stored.body, MEDIA_INVALID)
  ensure(resourceId === null || draft.expectedVersion !== undefined, '目录版本无效')
  const version = resourceId === null ? undefined : draft.expectedVersion
  return { actorId, resourceId, body: validateResourceDraft(draft, version) }
}

function checkSaveReceipt(reply: unknown, { resourceId, body }: SaveAttempt): SaveReceipt {
  const saved = parseMediaResource(reply)
  ensure(
    (resourceId === null || saved.id === resourceId) &&
      saved.version === (body.expectedVersion ?? 0) + 1 &&
      holdsDraft(saved, body),
    '目录保存回执与确认内容不一致',
  )
  return { resourceId: saved.id }
}
