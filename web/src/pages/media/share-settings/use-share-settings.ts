import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type {
  DouyinShareProbe,
  DouyinShareSettings,
} from '../../../contracts/media/douyin-share.ts'
import { DOUYIN_OPEN_API_BASE } from '../../../domain/publishing-options.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useRecordSave } from '../../../ui/hooks/use-record-save.ts'

const BLANK_FORM = {
  enabled: false,
  clientKey: '',
  /** The stored secret never reaches the console: an empty field keeps it. */
  newSecret: '',
  clearSecret: false,
  apiBaseUrl: DOUYIN_OPEN_API_BASE,
}

const UNSAVED: DouyinShareSettings = {
  ...BLANK_FORM,
  configured: false,
  secretMasked: '',
  hasSecret: false,
  publicBaseUrl: '',
  webhookUrl: '',
  version: 0,
  updatedAt: null,
}

export type ShareSettings = ReturnType<typeof useShareSettings>

/** The stored settings and the form in which they are changed. Loading replaces the form. */
export function useShareSettings() {
  const [record, setRecord] = useState<DouyinShareSettings>()
  const [form, setForm] = useState(BLANK_FORM)
  const [probe, setProbe] = useState<DouyinShareProbe>()
  const latest = useRef(UNSAVED)
  const take = (stored: DouyinShareSettings) => {
    latest.current = stored
    setRecord(stored)
    return stored
  }
  const read = () => ConsoleApi.douyinShareSettings().then(take)
  const action = useAction([{ reload: () => void read().catch(() => undefined) }])
  const saved = useRecordSave({
    record: UNSAVED,
    read,
    version: ({ version }) => version,
  })

  const accept = (stored: DouyinShareSettings) => {
    const { enabled, clientKey, apiBaseUrl } = stored
    take(stored)
    saved.restart(stored)
    setForm({ ...BLANK_FORM, enabled, clientKey, apiBaseUrl: apiBaseUrl || DOUYIN_OPEN_API_BASE })
  }

  const load = () =>
    action.look(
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
        const { enabled } = form
        const clientKey = form.clientKey.trim()
        const clientSecret = form.newSecret.trim() || undefined
        const clearSecret = form.clearSecret || undefined
        const apiBaseUrl = form.apiBaseUrl.trim() || DOUYIN_OPEN_API_BASE
        const changes = { clientKey, clientSecret, clearSecret, apiBaseUrl, enabled }
        let replaced = 0
        await saved.save(step, {
          async send({ version }) {
            replaced = version
            take(await ConsoleApi.saveDouyinShareSettings({ ...changes, version }))
          },
          // Nobody is shown a stored secret: that it is another can only be told by the version.
          holds: (stored) =>
            stored.version !== replaced &&
            stored.enabled === enabled &&
            stored.clientKey === clientKey &&
            stored.apiBaseUrl === apiBaseUrl &&
            (clientSecret || clearSecret ? stored.hasSecret === !clearSecret : true),
        })
        accept(latest.current)
        return '抖音开放平台配置已保存。'
      },
      'save',
    )

  /** Tests what is stored, not what stands in the form. */
  const test = () =>
    action.look(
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
    /** What somebody else has saved meanwhile, which the next save replaces. */
    newer: saved.newer,
    form,
    change: (changes: Partial<typeof form>) => setForm({ ...form, ...changes }),
    probe,
    action,
    load,
    save,
    test,
  }
}
