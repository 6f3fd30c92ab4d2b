import { useState } from 'react'
import { runAttempt } from '../../../api/attempt.ts'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { ApiError } from '../../../api/request.ts'
import {
  readPromotionLookup,
  readPromotionReceipt,
  readPromotionStatus,
  type PromotionReceipt,
  type PromotionStatus,
} from '../../../contracts/website/promotion.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { stepsUntil, type Step } from '../../../session/session-scope.ts'
import { copyText } from '../../../ui/copy-text.ts'
import { NO_MESSAGE, useAction } from '../../../ui/hooks/use-action.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import { useTickedResource } from '../../../ui/hooks/use-ticked-resource.ts'
import { useVersionedEdit } from '../shell/use-versioned-edit.ts'
import {
  isSameSettings,
  promotionFormFromStatus,
  promotionSettingsPayload,
  type PromotionSettingsForm,
} from './promotion-form.ts'
import {
  readStoredPromotionAction,
  readUnconfirmedWrite,
  storePromotionAction,
  storeUnconfirmedWrite,
  type BaiduScope,
  type RunningPromotionAction,
} from './promotion-records.ts'

export type PromotionActionKey = RunningPromotionAction['key'] | 'generate'

interface Reading {
  status: PromotionStatus
  /** The stored action is still at work. */
  following: boolean
}

const POLL_MS = 1500
const UNCONFIRMED = '上次操作尚未确认，再次点击原操作将使用同一请求恢复。'
const UNAVAILABLE_TEXTS: Record<PromotionActionKey, string> = {
  generate: '推广文件生成暂不可用，请稍后重试',
  check: '公开文件检测暂不可用，请稍后重试',
  readability: '官网体检暂不可用，请稍后重试',
  baidu: '搜索平台推送暂不可用，请稍后重试',
  indexnow: '搜索平台推送暂不可用，请稍后重试',
}

const loadStatus = () => ConsoleApi.websitePromotion().then(readPromotionStatus)
const lookUp = (id: string) => ConsoleApi.promotionReceipt(id).then(readPromotionLookup)
// Whatever it says, a refusal ends the request: nothing else could ever settle it.
const isRefusal = (error: ApiError) => isDefiniteRefusal(error, [])

/** Saves and actions of the promotion tab, and what became of those whose reply was lost. */
export function usePromotion(tick: number, disabled: boolean) {
  const [reloads, setReloads] = useState(0)
  const action = useAction([{ reload: () => setReloads((count) => count + 1) }])
  const saveKey = useRequestKey()
  const [notice, setNotice] = useState(NO_MESSAGE)
  const [stored, setStored] = useState(readStoredPromotionAction)
  const [scope, setScope] = useState<BaiduScope>(stored?.scope ?? 'new')

  const tell = (text: string, ok = true) => setNotice({ text, ok })
  const tellOpen = (text: string) => setNotice({ text, ok: false, open: true })
  const showReceipt = ({ status, message }: PromotionReceipt) =>
    tell(message, status !== 'failed' && status !== 'unknown')
  const keepAction = (record: RunningPromotionAction | undefined) => {
    storePromotionAction(record)
    setStored(record)
  }

  const settleWrite = async (step: Step) => {
    const id = readUnconfirmedWrite()
    if (!id) return
    const { found } = await step(() => lookUp(id))
    // Said once: from here on the settings on the page are the answer.
    storeUnconfirmedWrite(undefined)
    if (!found) return tellOpen('上次保存结果尚未确认，请核对当前配置后重试。')
    saveKey.done()
    action.dismiss()
    tell('上次推广配置已保存')
  }

  const load = async (signal: AbortSignal): Promise<Reading> => {
    const step = stepsUntil(signal)
    const status = await step(loadStatus)
    await settleWrite(step)
    const record = readStoredPromotionAction()
    if (!record) return { status, following: false }
    const { result } = await step(() => lookUp(record.id))
    if (!result) {
      tellOpen(UNCONFIRMED)
      return { status, following: false }
    }
    // What is found says more than why no receipt came. Until then the service's reason stays.
    if (action.message.open) action.dismiss()
    showReceipt(result)
    if (result.status === 'running') return { status, following: true }
    // In this order the polls go on if the status can't be read.
    const finished = await step(loadStatus)
    keepAction(undefined)
    return { status: finished, following: false }
  }

  const resource = useTickedResource('website-promotion', tick + reloads, load, {
    failure: '推广配置加载失败',
    // A look during a save would take it for one whose reply was lost.
    poll: { everyMs: POLL_MS, while: ({ following }) => following && !action.busy },
  })
  const { status, following = false } = resource.data ?? {}
  const edit = useVersionedEdit(resource, {
    read: async () => ({ status: await loadStatus(), following }),
    version: (reading) => reading.status.version,
    value: (reading) => promotionFormFromStatus(reading.status),
    isSame: isSameSettings,
    onFound: () => {
      action.dismiss()
      tell('推广配置已保存')
    },
  })
  const form = edit.value
  const busy = resource.reading || action.busy
  const checkupLocked = disabled || busy || !status
  // A new action would stand on outdated settings; a stored one is only sent again.
  const unread = resource.locked && stored === undefined
  const locked = checkupLocked || status.domainRequired

  const forgetSave = () => {
    storeUnconfirmedWrite(undefined)
    saveKey.done()
  }
  const savePromotionSettings = () => {
    if (locked || edit.isOvertaken) return
    const save = async (step: Step) => {
      setNotice(NO_MESSAGE)
      const isSaved = await edit.save(step, (typed, version) => {
        const settings = promotionSettingsPayload(typed, version)
        const attempt = { key: saveKey.keyFor(JSON.stringify(settings)) }
        return runAttempt(step, attempt, 'send', {
          keep: (open) => (open ? storeUnconfirmedWrite(open.key) : forgetSave()),
          send: ({ key }) => ConsoleApi.savePromotion(settings, key),
          isPending: () => false,
          isRefusal,
        })
      })
      if (!isSaved) return
      forgetSave()
      tell('推广配置已保存')
    }
    void action.run('保存失败，请重试', save, 'settings')
  }

  const sendStoredAction = async (step: Step, wanted: Omit<RunningPromotionAction, 'id'>) => {
    const record = readStoredPromotionAction() ?? { id: newRequestId(), ...wanted }
    if (record.key !== wanted.key) throw new Error('请先刷新并恢复上次推广操作结果')
    if (record.scope !== wanted.scope) {
      throw new Error('请先刷新并恢复上次百度推送结果，或保持相同推送范围')
    }
    const receipt = await runAttempt(step, { key: record.id }, 'send', {
      keep: (open) => keepAction(open && record),
      send: () => sendAction(record).then(readPromotionReceipt),
      isPending: (_attempt, reply) => reply.status === 'running',
      isRefusal,
    })
    showReceipt(receipt)
  }

  const runPromotionAction = (key: PromotionActionKey) => {
    if (!status || unread || (key === 'readability' ? checkupLocked : locked)) return
    const run = async (step: Step) => {
      setNotice(NO_MESSAGE)
      try {
        if (key === 'generate') {
          await step(() => ConsoleApi.promoGenerate(newRequestId()))
          tell('推广文件已生成')
        } else {
          const { version } = status
          await sendStoredAction(step, { key, version, scope: key === 'baidu' ? scope : undefined })
        }
      } catch (error) {
        const isUnavailable = error instanceof ApiError && error.status === 501
        throw isUnavailable ? new Error(UNAVAILABLE_TEXTS[key], { cause: error }) : error
      }
      resource.reload()
    }
    void action.run(key === 'generate' ? '操作失败' : UNCONFIRMED, run, key)
  }

  const copy = async (text: string, done = '已复制') => {
    const isCopied = await copyText(text)
    action.dismiss()
    tell(isCopied ? done : '复制失败，请手动复制', isCopied)
  }

  return {
    status,
    form,
    loading: resource.loading,
    busy,
    running: action.running,
    locked,
    actionsLocked: locked || unread,
    checkupLocked: checkupLocked || unread,
    message: action.error ? action.message : notice,
    loadError: { text: resource.error, ok: false, onReadAgain: resource.reload },
    scope,
    scopeLocked: locked || stored !== undefined,
    setScope,
    edit,
    change: (change: Partial<PromotionSettingsForm>) => form && edit.change({ ...form, ...change }),
    /** Unsaved edits give way to the service's settings. */
    refresh: () => {
      edit.drop()
      action.dismiss()
      if (!notice.ok) setNotice(NO_MESSAGE)
      resource.reload()
    },
    savePromotionSettings,
    runPromotionAction,
    copy: (text: string, done?: string) => void copy(text, done),
  }
}

function sendAction({ id, key, version, scope }: RunningPromotionAction): Promise<unknown> {
  if (key === 'baidu') return ConsoleApi.promoBaidu(id, version, scope)
  if (key === 'check') return ConsoleApi.promoCheck(id, version)
  if (key === 'indexnow') return ConsoleApi.promoIndexNow(id, version)
  return ConsoleApi.promoReadability(id, version)
}
