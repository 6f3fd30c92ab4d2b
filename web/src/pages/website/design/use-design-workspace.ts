import { useState } from 'react'
import { isRecord } from '#bridge/shapes.ts'
import { pick, text } from '../../../contracts/readers.ts'
import { currentOwner } from '../../../session/owner.ts'
import type { Step } from '../../../session/session-scope.ts'
import { readTabRecord, writeTabRecord } from '../../../session/tab-storage.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { type Action, NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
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

/** The saved design, the working draft above it, and the one operation that may run on them. */
export function useDesignWorkspace() {
  const loaded = useResource('website-design', loadDesign, { failure: '读取官网设计失败' })
  const reply = loaded.data ?? NO_REPLY
  const action = useAction(NOT_SAID)
  const { confirm, dialog } = useConfirm()
  const [edited, setEdited] = useState<WebsiteDesign>()
  const [notice, setNotice] = useState({ text: '', reveal: false })
  const [failure, setFailure] = useState('')
  const [expanded, expandGeneration] = useState(false)

  const [storageKey] = useState(() => `vyr-website-design:${currentOwner().userId}`)
  const [pending, setPending] = useState(() => readTabRecord(storageKey, parsePendingRequest))
  const [reportedId, setReportedId] = useState('')
  if (reply.generation !== reportedId) {
    const requestId = reply.generation
    setReportedId(requestId)
    if (requestId && requestId !== pending?.requestId) setPending({ requestId })
  }

  const locked = action.busy || pending !== undefined || !loaded.data
  return {
    reply,
    loading: loaded.loading,
    draft: edited ?? reply.design,
    dirty: edited !== undefined,
    /** No edit can be made while it holds, so that a reload never overwrites one. */
    locked,
    busy: action.running,
    pending,
    expanded,
    notice,
    error: failure || action.error || loaded.error,
    dialog,
    confirm,
    /** `reveal` scrolls to the notice: not while the user is at work further down. */
    notify: (message: string, reveal = false) => setNotice({ text: message, reveal }),
    expandGeneration,
    fail: (message: string) => {
      action.dismiss()
      setFailure(message)
    },
    editDraft: (next: WebsiteDesign) => {
      if (!locked) setEdited(next)
    },
    discardEdits: () => setEdited(undefined),
    keepPending: (request: PendingDesignRequest | undefined) => {
      writeTabRecord(storageKey, request)
      setPending(request)
    },
    run: (
      kind: 'generate' | 'save' | 'publish' | 'restore' | 'load',
      fallback: string,
      work: Action,
    ) => {
      setFailure('')
      return action.run(fallback, work, kind)
    },
    /** Puts the saved design in place of the working draft. */
    reload: async (step: Step) => {
      loaded.replace(await step(loadDesign))
      setEdited(undefined)
    },
    /** The version stays: a newer one would let this draft overwrite another window's. */
    reloadPrice: async (step: Step) => {
      const { cost } = await step(loadDesign)
      loaded.replace({ ...reply, cost })
    },
  }
}

function parsePendingRequest(stored: unknown): PendingDesignRequest {
  const { requestId } = pick(stored, { requestId: text(1) }, '生成请求无效')
  return { requestId, body: isRecord(stored) && isRecord(stored.body) ? stored.body : undefined }
}
