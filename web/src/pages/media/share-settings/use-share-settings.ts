import { useEffect, useEffectEvent, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type {
  DouyinShareProbe,
  DouyinShareSettings,
} from '../../../contracts/media/douyin-share.ts'
import { DOUYIN_OPEN_API_BASE } from '../../../domain/publishing-options.ts'
import { NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'

const BLANK_FORM = {
  enabled: false,
  clientKey: '',
  /** The stored secret never reaches the console: an empty field keeps it. */
  newSecret: '',
  clearSecret: false,
  apiBaseUrl: DOUYIN_OPEN_API_BASE,
}

export type ShareSettings = ReturnType<typeof useShareSettings>

/** The stored settings and the form in which they are changed. Loading replaces the form. */
export function useShareSettings() {
  const [record, setRecord] = useState<DouyinShareSettings>()
  const [form, setForm] = useState(BLANK_FORM)
  const [probe, setProbe] = useState<DouyinShareProbe>()
  const action = useAction(NOT_SAID)

  const accept = (stored: DouyinShareSettings) => {
    const { enabled, clientKey, apiBaseUrl } = stored
    setRecord(stored)
    setForm({ ...BLANK_FORM, enabled, clientKey, apiBaseUrl: apiBaseUrl || DOUYIN_OPEN_API_BASE })
  }

  const load = () =>
    action.run(
      '读取抖音开放平台配置失败',
      async (step) => accept(await step(ConsoleApi.douyinShareSettings)),
      'load',
    )
  const loadOnEntry = useEffectEvent(() => void load())
  useEffect(() => loadOnEntry(), [])

  const save = () =>
    action.run(
      '保存配置失败',
      async (step) => {
        if (!record) return undefined
        setProbe(undefined)
        const changes = {
          clientKey: form.clientKey.trim(),
          clientSecret: form.newSecret.trim() || undefined,
          clearSecret: form.clearSecret || undefined,
          apiBaseUrl: form.apiBaseUrl.trim() || DOUYIN_OPEN_API_BASE,
          enabled: form.enabled,
          version: record.version,
        }
        accept(await step(() => ConsoleApi.saveDouyinShareSettings(changes)))
        return '抖音开放平台配置已保存。'
      },
      'save',
    )

  /** Tests what is stored, not what stands in the form. */
  const test = () =>
    action.run(
      '抖音开放平台连通性测试失败',
      async (step) => {
        setProbe(undefined)
        const result = await step(ConsoleApi.probeDouyinShareSettings)
        setProbe(result)
        return result.capabilityMessage
          ? `连通性检测：${result.capabilityMessage}`
          : `连通性验证通过：已成功获取抖音 open_ticket（有效期 ${result.ticketExpiresIn} 秒）。`
      },
      'test',
    )

  return {
    record,
    form,
    change: (changes: Partial<typeof form>) => setForm({ ...form, ...changes }),
    probe,
    action,
    load,
    save,
    test,
  }
}
