import { useState } from 'react'
import { newRequestId } from '../../../domain/request-id.ts'

/**
 * What a dialog is about to do with money, and the id under which it is sent. Pressing again after a
 * failure repeats the same request; every change makes it another one, also a change back.
 */
export function useFundsForm<Values extends object>(initial: Values) {
  const [form, setForm] = useState(() => ({ values: initial, requestId: newRequestId() }))
  const change = (part: Partial<Values>) => {
    const values = { ...form.values, ...part }
    if (JSON.stringify(values) === JSON.stringify(form.values)) return
    setForm({ values, requestId: newRequestId() })
  }
  return { ...form.values, requestId: form.requestId, change }
}
