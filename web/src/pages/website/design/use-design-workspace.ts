import { useState } from 'react'
import { isRecord } from '#bridge/shapes.ts'
import { pick, text } from '../../../contracts/readers.ts'
import { currentOwner } from '../../../session/owner.ts'
import { readTabRecord, writeTabRecord } from '../../../session/tab-storage.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { type Action, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { isSameContent } from '../shell/same-content.ts'
import { useVersionedEdit } from '../shell/use-versioned-edit.ts'
import { loadDesign } from './design-loaders.ts'
import { readDesignReply } from './model/design-reply.ts'
import type { WebsiteDesign } from './model/design.ts'

/** A generation that isn't settled. It has no body when only the service has told of it. */
export interface PendingDesignRequest {
  requestId: string
  body?: object
}

export type DesignWorkspace = ReturnType<typeof useDesignWorkspace>

const NO_REPLY = readDesignReply({})
const READ_FAILED = '读取官网设计失败'
export const DRAFT_SAVED = '草稿已保存，未改变线上官网。'

/** The saved design, the working draft above it, and the one operation that may run on them. */
export function useDesignWorkspace() {
  const loaded = useResource('website-design', loadDesign, { failure: READ_FAILED })
  const reply = loaded.data ?? NO_REPLY
  const action = useAction([loaded])
  const { confirm, dialog } = useConfirm()
  const [notice, setNotice] = useState({ text: '', reveal: false })
  const [failure, setFailure] = useState('')
  const [expanded, expandGeneration] = useState(false)
  /** `reveal` scrolls to the notice: not while the user is at work further down. */
  const notify = (message: string, reveal = false) => setNotice({ text: message, reveal })

  const edit = useVersionedEdit(loaded, {
    read: loadDesign,
    version: ({ version }) => version,
    value: ({ design }) => design,
    isSame: isSameContent,
    onFound: () => {
      action.dismiss()
      notify(DRAFT_SAVED)
    },
  })

  const [storageKey] = useState(() => `vyr-website-design:${currentOwner().userId}`)
  const [pending, setPending] = useState(() => readTabRecord(storageKey, parsePendingRequest))
  const [reportedId, setReportedId] = useState('')
  if (reply.generation !== reportedId) {
    const requestId = reply.generation
    setReportedId(requestId)
    if (requestId && requestId !== pending?.requestId) setPending({ requestId })
  }

  const occupied = action.busy || pending !== undefined || !loaded.data
  const locked = occupied || edit.showsNewer || (loaded.locked && !edit.isEdited)
  const run = (
    kind: 'generate' | 'save' | 'publish' | 'restore',
    fallback: string,
    work: Action,
  ) => {
    setFailure('')
    return action.run(fallback, work, kind)
  }

  return {
    reply,
    loading: loaded.loading,
    /** Until then `reply` is only an empty form of it. */
    isRead: loaded.data !== undefined,
    draft: edit.value,
    edit,
    /** No edit can be made: what is on screen is out of date, or isn't the user's own. */
    locked,
    /** What the service holds isn't known, or not decided on: nothing may take its place. */
    unsettled: locked || loaded.locked || edit.isOvertaken,
    /** The saved draft has to be read before it is known again. */
    outdated: loaded.locked,
    busy: action.running,
    pending,
    expanded,
    notice,
    error: failure || action.error || loaded.error,
    /** The error is none yet: nobody knows what became of the last write. */
    isOpen: failure === '' && action.message.open === true,
    isUnread: loaded.error !== '',
    reload: loaded.reload,
    dialog,
    confirm,
    notify,
    expandGeneration,
    fail: (message: string) => {
      action.dismiss()
      setFailure(message)
    },
    editDraft: (next: WebsiteDesign) => {
      if (!locked) edit.change(next)
    },
    discardEdits: () => {
      setFailure('')
      const discard: Action = async (step) => {
        const isSaved = await edit.discard(step)
        notify(
          isSaved
            ? '上次保存已经生效，当前草稿仍包含这些修改。如不需要，请改回后重新保存。'
            : '已放弃未保存改动，还原为当前已保存草稿。',
          isSaved,
        )
      }
      return action.look(READ_FAILED, discard, 'load')
    },
    keepPending: (request: PendingDesignRequest | undefined) => {
      writeTabRecord(storageKey, request)
      setPending(request)
    },
    run,
  }
}

function parsePendingRequest(stored: unknown): PendingDesignRequest {
  const { requestId } = pick(stored, { requestId: text(1) }, '生成请求无效')
  return { requestId, body: isRecord(stored) && isRecord(stored.body) ? stored.body : undefined }
}
