/** The agreement to WeChat's use statement, which is guarded like a publish click. */
import { clickTarget } from '../../kit/page/controls.ts'
import { isDisabled } from '../../kit/staged/page/publish-controls.ts'
import { ARMED_MS, whatLacks } from '../../kit/staged/page/staged-guard.ts'
import type { SubmitRequest } from '../../kit/staged/staged-commands.ts'
import type { ConfirmationTarget } from '../wechat-mp-commands.ts'
import { guardStateOf, hasTakenSteps, publicationMarks } from './wechat-mp-marks.ts'
import { confirmationPrompt } from './wechat-mp-prompts.ts'

export function confirmationTarget({ nonce, probe }: SubmitRequest): ConfirmationTarget {
  const prompt = confirmationPrompt()
  if (!prompt) return { ready: false, resumed: resume(nonce) }
  const { promptType } = prompt
  const notReady = { ready: false, promptType } as const
  if (promptType !== 'wechat-declaration') return notReady
  // The platform may have changed its terms, and only a person can agree to those.
  if (!prompt.isKnown) return { ...notReady, asksPerson: true }

  const marks = publicationMarks()
  const state = guardStateOf(nonce)
  const { button: node } = prompt
  if (!state || whatLacks(state) || marks.__vyrWechatMpSubmitted?.nonce !== nonce) return notReady
  const target = !isDisabled(node) && clickTarget(node, 'acknowledge-publishing-terms', promptType)
  if (!target) return notReady
  if (!probe)
    marks.__vyrWechatMpDeclarationTarget = { node, nonce, expiresAt: Date.now() + ARMED_MS }
  return { ...target, promptType }
}

/** True for every event but an agreement that the run doesn't cover. */
export function letsAgreementPass(event: Event): boolean {
  const prompt = confirmationPrompt()
  const origin = (event as Partial<SubmitEvent>).submitter ?? (event.target as Node)
  if (prompt?.promptType !== 'wechat-declaration' || !prompt.button.contains(origin)) return true

  const marks = publicationMarks()
  const state = marks.__vyrWechatMpRead?.()
  if (!state || whatLacks(state)) return false
  const armed = marks.__vyrWechatMpDeclarationTarget
  if (state.automatic === true && prompt.isKnown) {
    if (!event.isTrusted || armed?.node !== prompt.button || armed.nonce !== state.nonce)
      return false
    // A busy page hears of a click long after it was made.
    const madeAt = Date.now() - (performance.now() - event.timeStamp)
    if (armed.consumed || madeAt > armed.expiresAt) return false
  }
  if (armed) armed.consumed = true
  marks.__vyrWechatMpDeclarationAcknowledged = state.nonce
  return true
}

/** Forgets the first click, which only brought up the statement. */
function resume(nonce: string): boolean {
  const marks = publicationMarks()
  if (marks.__vyrWechatMpDeclarationAcknowledged !== nonce || !hasTakenSteps(nonce, 1)) return false
  delete marks.__vyrWechatMpDeclarationAcknowledged
  delete marks.__vyrWechatMpSubmitted
  return true
}
