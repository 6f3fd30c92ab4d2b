import { useState } from 'react'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import { errorMessage } from '../../../api/replies.ts'
import { isDefiniteRefusal, isOutdated } from '../../../api/write-outcome.ts'
import {
  parseMediaApiSettings,
  type MediaApiSettings,
} from '../../../contracts/official-media/supplier-settings.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { LOAD_FAILURE } from '../media-widgets.tsx'
import {
  buildSaveBody,
  checkSaveReceipt,
  formOf,
  type SaveBody,
  type SupplierForm,
} from './supplier-save.ts'

/** A typed secret is held here and nowhere else; viewing holds none. */
type Stage =
  | { name: 'viewing' }
  | { name: 'editing'; form: SupplierForm; refusal?: string }
  | { name: 'prepared' | 'uncertain'; form: SupplierForm; body: SaveBody }

const VIEWING: Stage = { name: 'viewing' }

export type SupplierFormState = ReturnType<typeof useSupplierForm>

export function useSupplierForm() {
  const settings = useResource(
    'settings',
    (signal) => OfficialMediaApi.settings(signal).then(parseMediaApiSettings),
    { failure: LOAD_FAILURE },
  )
  const [stage, setStage] = useState(VIEWING)
  const saving = useAction([settings])
  const stored = settings.locked ? undefined : settings.data

  const edit = (form: SupplierForm) => {
    saving.dismiss()
    setStage({ name: 'editing', form })
  }

  const prepare = () => {
    if (stage.name !== 'editing' || !stored) return
    const { form } = stage
    saving.dismiss()
    try {
      setStage({ name: 'prepared', form, body: buildSaveBody(form, stored.version) })
    } catch (cause) {
      setStage({ name: 'editing', form, refusal: errorMessage(cause) })
    }
  }

  const accept = (saved: MediaApiSettings) => {
    settings.replace(saved)
    setStage(VIEWING)
    return saved.adapterReady
      ? '配置已保存。供应商接口已接通，新闻稿会按间隔自动投递。'
      : '配置已保存。当前仍为人工履约，供应商接口未接通。'
  }

  const save = () =>
    saving.run('网络连接中断，配置保存结果尚未确认。', async (step, signal) => {
      if (!('body' in stage)) return undefined
      const { form, body } = stage
      try {
        const reply = await step(() => OfficialMediaApi.saveSettings(body, signal))
        return accept(checkSaveReceipt(reply, body))
      } catch (failure) {
        // Once in doubt, a refusal may only be about the repetition.
        if (stage.name === 'uncertain' || !isDefiniteRefusal(failure)) {
          const saved = await step(() => findSaved(body, signal).catch(() => undefined))
          if (saved) return accept(saved)
          setStage({ name: 'uncertain', form, body })
        } else if (isOutdated(failure)) setStage(VIEWING)
        else setStage({ name: 'editing', form: { ...form, newKey: '' } })
        throw failure
      }
    })

  const refresh = () => {
    saving.dismiss()
    setStage(VIEWING)
    settings.reload()
  }

  return {
    /** Nothing while they are read, and when that has failed. */
    stored,
    loadError: settings.error,
    stage,
    form: stage.name === 'viewing' ? stored && formOf(stored) : stage.form,
    saving,
    edit,
    prepare,
    save,
    refresh,
  }
}

/** Fails unless the save has arrived. One with a new secret can't be known: that comes back masked. */
async function findSaved(
  body: SaveBody,
  signal: AbortSignal,
): Promise<MediaApiSettings | undefined> {
  return body.secretKey
    ? undefined
    : checkSaveReceipt(await OfficialMediaApi.settings(signal), body)
}
