import { optional, pick, text } from '../../../../contracts/readers.ts'
import { useKeptRequest } from '../../../../ui/hooks/use-kept-request.ts'
import type { TrainingForm } from '../training-form.ts'

/** In the order in which they are sent: the same request has to have the same text. */
const WISHES = {
  description: text(),
  brandName: optional(text()),
  brandDomain: optional(text()),
  industry: optional(text()),
  sellingPoints: optional(text()),
  goalStrategy: text(),
}

export type DraftRequest = ReturnType<typeof useDraftRequest>

/** The paid draft of a task; without an id, of the task that is being made. */
export function useDraftRequest(taskId: string) {
  return useKeptRequest(`training-draft:${taskId || 'new'}`, (stored) =>
    pick(stored, WISHES, '暂存的拆解请求无效'),
  )
}

/** Gives a form that was opened anew what the open draft was told of the brand. */
export function withDraftRequest(form: TrainingForm, { open }: DraftRequest): TrainingForm {
  return {
    ...form,
    brandName: form.brandName || (open?.brandName ?? ''),
    brandDomain: form.brandDomain || (open?.brandDomain ?? ''),
    industry: form.industry || (open?.industry ?? ''),
    sellingPoints: form.sellingPoints || (open?.sellingPoints ?? ''),
  }
}
