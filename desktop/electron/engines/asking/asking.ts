import type { EngineTiming } from '../page-contract.ts'
import type { EngineAssistance } from '../window/engine-assistance.ts'
import type { EngineChat } from '../window/engine-chat.ts'
import type { AskOptions } from '../window/engine-window-types.ts'

/** One question on its way. */
export interface Asking extends Pick<AskOptions, 'brandName' | 'onCheckpoint'> {
  chat: EngineChat
  assistance: EngineAssistance | undefined
  question: string
  timing: EngineTiming
}

export function consult({ assistance, question }: Asking, stage: string, options = {}) {
  return assistance?.consult(stage, { questionPreviewLength: question.length, ...options })
}

export function timingWith(usual: EngineTiming, given: Partial<EngineTiming>): EngineTiming {
  return {
    timeoutMs: given.timeoutMs ?? usual.timeoutMs,
    settleMs: given.settleMs ?? usual.settleMs,
    pollMs: given.pollMs ?? usual.pollMs,
    readyMs: given.readyMs ?? usual.readyMs,
  }
}
