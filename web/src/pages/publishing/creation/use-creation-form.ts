import { useState } from 'react'
import type { MaterialPreflightReply } from '../../../contracts/preflight/preflight.ts'
import { emptyForm, formOfBody, type CreationForm } from './creation-form.ts'
import {
  readPendingRequest,
  storePendingRequest,
  type PendingCreateRequest,
} from './pending-request.ts'

/** The service's last check. It counts only for the configuration that it was asked for. */
interface PreflightMemo {
  key: string
  reply: MaterialPreflightReply
}

/** The part of the page's state that belongs to creating tasks. */
export function useCreationForm() {
  const [pending, setPending] = useState(readPendingRequest)
  const [form, setForm] = useState(() => (pending ? formOfBody(pending.body) : emptyForm()))
  const [memo, remember] = useState<PreflightMemo>()
  return {
    form,
    change: (change: Partial<CreationForm>) => setForm((last) => ({ ...last, ...change })),
    memo,
    remember,
    pending,
    keep: (request: PendingCreateRequest | undefined) => {
      storePendingRequest(request)
      setPending(request)
    },
  }
}
