import { useState } from 'react'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { errorMessage, isRefusedWith } from '../../../api/replies.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { refreshSessionUser } from '../../../features/account/session-refresh.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { NO_MESSAGE, NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import { useTickedResource } from '../shell/panel.ts'
import { useRequestWatch } from '../shell/use-request-watch.ts'
import {
  profileSuccessMessage,
  readPendingProfileRequest,
  readProfile,
  writePendingProfileRequest,
  type PendingProfileRequest,
} from './profile-records.ts'

export function useCompanyProfile(tick: number, onChanged: () => void) {
  const profile = useTickedResource('website-profile', tick, () =>
    ConsoleApi.websiteProfile().then(readProfile),
  )
  const loaded = profile.data ?? readProfile({})
  const [edit, setEdit] = useState<{ content: string; version: string }>()
  const [pending, setPending] = useState(readPendingProfileRequest)
  const [recoveringId, setRecoveringId] = useState(pending?.requestId ?? '')
  const [message, setMessage] = useState(NO_MESSAGE)
  const action = useAction(NOT_SAID)
  const saveKey = useRequestKey()
  const { confirm, dialog } = useConfirm()
  const { content, version } = edit ?? loaded

  const [seen, setSeen] = useState(profile.data)
  if (seen !== profile.data) {
    setSeen(profile.data)
    if (loaded.generation) setRecoveringId(loaded.generation)
  }

  const keep = (request: PendingProfileRequest | undefined) => {
    writePendingProfileRequest(request)
    setPending(request)
  }
  const report = (text: string, ok = false) => {
    action.dismiss()
    setMessage({ text, ok })
  }
  const succeed = (reply: unknown, generated: boolean) => {
    keep(undefined)
    setEdit(undefined)
    setRecoveringId('')
    report(profileSuccessMessage(reply, generated), true)
    onChanged()
    void refreshSessionUser()
  }

  const save = async (step: Step) => {
    report('')
    const key = saveKey.keyFor(JSON.stringify([content, version]))
    const reply = await step(() => ConsoleApi.saveWebsiteProfile(content, version, key))
    saveKey.done()
    // Otherwise the text from before the save would show until the profile is read again.
    profile.replace({ ...loaded, content, generation: '' })
    succeed(reply, false)
  }

  const generate = async (step: Step) => {
    report('')
    const request = pending ?? { requestId: newRequestId(), version }
    try {
      const reply = await runPaidAttempt(step, { key: request.requestId }, 'send', {
        keep: (attempt) => keep(attempt && request),
        send: ({ key }) => ConsoleApi.generateProfile(request.version, key, loaded.cost),
        isPending: () => false,
      })
      succeed(reply, true)
    } catch (error) {
      if (!isDefiniteRefusal(error)) setRecoveringId(request.requestId)
      else if (isRefusedWith(error, 'GENERATION_PENDING', 'WEBSITE_PROFILE_PRICE_CHANGED')) {
        profile.reload()
      }
      throw error
    }
  }

  const askAgain = useRequestWatch({
    requestId: action.busy ? '' : recoveringId,
    everyMs: 2000,
    read: (requestId) => ConsoleApi.websiteProfileRequest(requestId),
    isRunning: (status) => status !== 'succeeded' && status !== 'failed',
    onSettled: ({ status, result, error }) => {
      if (status === 'succeeded') return succeed(result, true)
      keep(undefined)
      setRecoveringId('')
      report(error || '生成失败，未收取算力')
      void refreshSessionUser()
    },
    onFailure: (error, isUnknownRequest) => {
      if (!isUnknownRequest) return report(errorMessage(error, '恢复失败，请稍后重试'))
      setRecoveringId('')
      report('未查询到已受理的生成请求，再次生成将重试原请求。')
    },
  })

  const failure = profile.error || action.error
  return {
    content,
    cost: loaded.cost,
    editing: edit !== undefined,
    recovering: recoveringId !== '',
    running: action.running,
    unavailable: profile.unavailable,
    message: failure ? { text: failure, ok: false } : message,
    dialog,
    askAgain,
    setContent: (text: string) => setEdit((last) => last && { ...last, content: text }),
    startEditing: () => {
      setEdit({ content, version })
      report('')
    },
    save: () => action.run('保存失败，输入已保留', save, 'save'),
    generate: async () => {
      const question = `将根据品牌信息和知识库生成简介并替换当前内容，成功后收取 ${loaded.cost} 算力。确认生成？`
      if (await confirm(question))
        await action.run('生成结果尚未确认，正在恢复', generate, 'generate')
    },
    cancel: async () => {
      const isChanged = content !== loaded.content
      if (isChanged && !(await confirm('取消编辑将丢弃未保存的修改，是否继续？'))) return
      setEdit(undefined)
      report('')
      profile.reload()
    },
  }
}
