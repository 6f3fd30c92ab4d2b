import { useState } from 'react'
import { isUnanswered } from '../../../api/write-outcome.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { errorMessage, isRefusedWith } from '../../../api/replies.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { refreshSessionUser } from '../../../features/account/session-refresh.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { NO_MESSAGE, useAction } from '../../../ui/hooks/use-action.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import { useTickedResource } from '../../../ui/hooks/use-ticked-resource.ts'
import { isSameContent } from '../shell/same-content.ts'
import { useRequestWatch } from '../shell/use-request-watch.ts'
import { useVersionedEdit } from '../shell/use-versioned-edit.ts'
import {
  profileSuccessMessage,
  readPendingProfileRequest,
  readProfile,
  writePendingProfileRequest,
  type PendingProfileRequest,
} from './profile-records.ts'

const loadProfile = () => ConsoleApi.websiteProfile().then(readProfile)

export function useCompanyProfile(tick: number, onChanged: () => void) {
  const profile = useTickedResource('website-profile', tick, loadProfile)
  const { cost, generation } = profile.data ?? readProfile({})
  const [pending, setPending] = useState(readPendingProfileRequest)
  const [recoveringId, setRecoveringId] = useState(pending?.requestId ?? '')
  const [message, setMessage] = useState(NO_MESSAGE)
  const action = useAction([profile])
  const saveKey = useRequestKey()
  const { confirm, dialog } = useConfirm()

  const report = (text: string, ok = false) => {
    action.dismiss()
    setMessage({ text, ok })
  }
  const edit = useVersionedEdit(profile, {
    read: loadProfile,
    version: ({ version }) => version,
    value: ({ content }) => content,
    isSame: isSameContent,
    onFound: () => {
      report(profileSuccessMessage(undefined, false), true)
      onChanged()
    },
  })

  const [seen, setSeen] = useState(profile.data)
  if (seen !== profile.data) {
    setSeen(profile.data)
    if (generation) setRecoveringId(generation)
  }

  const keep = (request: PendingProfileRequest | undefined) => {
    writePendingProfileRequest(request)
    setPending(request)
  }
  const succeed = (reply: unknown, generated: boolean) => {
    keep(undefined)
    setRecoveringId('')
    report(profileSuccessMessage(reply, generated), true)
    onChanged()
    void refreshSessionUser()
  }

  const save = async (step: Step) => {
    report('')
    let reply: unknown
    const isSaved = await edit.save(step, async (content, version) => {
      const key = saveKey.keyFor(JSON.stringify([content, version]))
      reply = await ConsoleApi.saveWebsiteProfile(content, version, key)
    })
    if (!isSaved) return
    saveKey.done()
    succeed(reply, false)
  }

  const generate = async (step: Step) => {
    report('')
    const request = pending ?? { requestId: newRequestId(), version: profile.data?.version ?? '0' }
    try {
      const reply = await runPaidAttempt(step, { key: request.requestId }, 'send', {
        keep: (attempt) => keep(attempt && request),
        send: ({ key }) => ConsoleApi.generateProfile(request.version, key, cost),
        isPending: () => false,
      })
      edit.finish()
      succeed(reply, true)
    } catch (error) {
      // Whoever gets a reason needs no search for a result, which would put its words in place of it.
      if (isUnanswered(error)) setRecoveringId(request.requestId)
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
      if (status === 'succeeded') {
        // Who asked for it gives up the unsaved text, but not for a text of another window.
        if (pending) edit.finish()
        return succeed(result, true)
      }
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

  return {
    content: edit.value ?? '',
    edit,
    cost,
    editing: edit.isEdited,
    recovering: recoveringId !== '',
    running: action.running,
    unavailable: profile.unavailable,
    message: action.error ? action.message : message,
    loadError: profile.error,
    readAgain: profile.reload,
    dialog,
    askAgain,
    setContent: (text: string) => {
      if (edit.isEdited) edit.change(text)
    },
    startEditing: () => {
      edit.change(edit.value ?? '')
      report('')
    },
    save: () => action.run('保存失败，输入已保留', save, 'save'),
    generate: async () => {
      const question = `将根据品牌信息和知识库生成简介并替换当前内容，成功后收取 ${cost} 算力。确认生成？`
      if (await confirm(question))
        await action.run('生成结果尚未确认，正在恢复', generate, 'generate')
    },
    cancel: async () => {
      const isChanged = edit.value !== profile.data?.content
      if (isChanged && !(await confirm('取消编辑将丢弃未保存的修改，是否继续？'))) return
      await action.look('读取企业简介失败', async (step) => {
        report('')
        if (await edit.discard(step)) {
          report('上次保存已经生效，简介仍包含这些修改。如不需要，请改回后重新保存。', true)
        }
      })
    },
  }
}
