/*
 * Runs a paid generation from the confirmation to its outcome. `start` asks the user, fixes the
 * order and hands it to `send`, which keeps the request as pending while the attempt is open. If a
 * pending request is left over when the workspace isn't busy, the watch asks the service for its
 * state and settles it. Both ways end in `showDesign` on success, and the pending request is
 * shared through the workspace.
 */
import { useState } from 'react'
import { errorMessage, isRefusedWith } from '../../../../api/replies.ts'
import { WebsiteDesignApi } from '../../../../api/website-design.ts'
import { newRequestId } from '../../../../domain/request-id.ts'
import { refreshSessionUser } from '../../../../features/account/session-refresh.ts'
import { runPaidAttempt } from '../../../../features/prices/paid-attempt.ts'
import { useRequestWatch } from '../../shell/use-request-watch.ts'
import type { DesignWorkspace, PendingDesignRequest } from '../use-design-workspace.ts'
import { orderOf, type GenerationChoices } from './use-generation-choices.ts'

/** The paid generation: one request id for each confirmation, kept until its outcome is known. */
export function useDesignGeneration(workspace: DesignWorkspace, choices: GenerationChoices) {
  const { reply, pending, busy, notify, keepPending } = workspace
  /** The request that the service doesn't know: it never arrived, or was turned away. */
  const [unknownId, setUnknownId] = useState('')

  /** Whoever asks for a design gives up the unsaved edits, but not for one of another window. */
  const showDesign = (notice: string, body?: object) => {
    workspace.expandGeneration(false)
    // A body shows that this window placed the order, so its edits are finished. A pending request
    // without one only leads to a reload.
    if (body) workspace.edit.finish()
    else workspace.reload()
    workspace.fail('')
    notify(notice, true)
  }

  // Also serves `resend`, which passes the pending request again with the same id and body, so a
  // retry isn't a new order.
  const send = (request: PendingDesignRequest) =>
    workspace.run('generate', '生成结果未确认', async (step) => {
      // A request that is sent again is no longer known to be missing; the old mark would
      // otherwise stay on the same id.
      setUnknownId('')
      notify('正在生成设计草稿…')
      try {
        // The request id is the key of the attempt. `keep` stores the whole request instead of the
        // key alone, because a later resend needs the body.
        await runPaidAttempt(step, { key: request.requestId }, 'send', {
          keep: (attempt) => keepPending(attempt && request),
          send: ({ key }) => WebsiteDesignApi.generate(request.body, key),
          isPending: () => false,
        })
      } catch (error) {
        // Takes back the progress notice before the error goes on to `workspace.run`.
        notify('')
        // The reload fetches the reply anew, so that the next confirmation doesn't quote the
        // refused cost.
        if (isRefusedWith(error, 'WEBSITE_PRICE_CHANGED')) workspace.reload()
        throw error
      }
      showDesign('设计草稿已保存。请预览并核对资料，确认后再发布。', request.body)
    })

  // An empty id stands for nothing to watch: during a send, `busy` keeps the query from running
  // beside it.
  const askAgain = useRequestWatch({
    requestId: busy || !pending ? '' : pending.requestId,
    everyMs: 2500,
    read: WebsiteDesignApi.generationState,
    isRunning: (status) => status === 'pending',
    onSettled: ({ status, error }) => {
      // `pending` below is still the value of this render, so its body can be read after the
      // request has been dropped.
      keepPending(undefined)
      if (status === 'succeeded') showDesign('设计草稿已保存，官网尚未发布。', pending?.body)
      else workspace.fail(error || '生成失败，预留算力已释放')
      void refreshSessionUser()
    },
    // An unknown request is only marked and stays pending, so the user can resend or forget it.
    // Other failures are shown and leave it pending too.
    onFailure: (error, isUnknownRequest) => {
      if (isUnknownRequest) setUnknownId(pending?.requestId ?? '')
      else workspace.fail(errorMessage(error, '恢复失败，请重试查询'))
    },
  })

  const start = async () => {
    const message = [
      `将生成 ${choices.pageCount} 个页面的设计草稿，成功保存后收取 ${reply.cost ?? '—'} 算力；发布不另收费。`,
      reply.design?.contentLayoutLocked
        ? '已锁定的「原菜单栏目展示位置与顺序」将自动保留，不会被覆盖。'
        : '',
      workspace.edit.isEdited ? '当前未保存的草稿编辑将被新草稿替换。' : '',
    ].join('')
    if (!(await workspace.confirm({ title: '生成设计草稿', message, confirmLabel: '生成' }))) return
    // Version and cost are those of the reply that the message was built from, so the service can
    // compare them with its own.
    const body = { expectedVersion: reply.version, expectedCost: reply.cost, ...orderOf(choices) }
    await send({ requestId: newRequestId(), body })
  }

  return {
    start,
    askAgain: () => {
      setUnknownId('')
      askAgain()
    },
    resend: pending?.body && (() => send(pending)),
    isUnknown: pending?.requestId === unknownId,
    forget: () => {
      keepPending(undefined)
      workspace.fail('')
    },
  }
}
