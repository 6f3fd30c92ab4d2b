/** The three clicks that publish an article without a notification. Page code reads this too. */
import type { StagedIntent } from '../kit/staged/staged-commands.ts'

export const WECHAT_MP_NOTIFICATION_POLICY = 'none'
export const FINAL_STEP = 'publish-without-notification'
export const OPTIONS_STAMP = 'broadcast=off;group=off;scheduled=off'

export const PUBLICATION_STEPS = ['primary', 'publish-options', FINAL_STEP]

export interface WechatMpIntent extends StagedIntent {
  final: boolean
  /** From the second step on. */
  options?: string
}

/** What the page's guard records of a run that has come as far as this step. */
export function recordedIntent(nonce: unknown, step = ''): Record<string, unknown> {
  const steps = PUBLICATION_STEPS.slice(0, PUBLICATION_STEPS.indexOf(step) + 1)
  return {
    nonce,
    step: steps.at(-1),
    steps,
    final: steps.length === PUBLICATION_STEPS.length,
    ...(steps.length >= 2 && { options: OPTIONS_STAMP }),
  }
}

type ReadIntent = Partial<WechatMpIntent> | null | undefined

/** Whether this run has taken exactly the first `count` steps, in their order. */
export function holdsSteps(intent: ReadIntent, nonce: string | undefined, count: number): boolean {
  if (!nonce || intent?.nonce !== nonce || !Array.isArray(intent.steps)) return false
  const { steps } = intent
  return steps.length === count && steps.every((step, index) => step === PUBLICATION_STEPS[index])
}

/** Only the last step publishes: the first two just open dialogs. */
export function isWechatMpFinalSubmission(
  intent: ReadIntent,
  nonce: string | undefined,
): intent is WechatMpIntent {
  return (
    holdsSteps(intent, nonce, PUBLICATION_STEPS.length) &&
    intent?.final === true &&
    intent.step === FINAL_STEP &&
    intent.options === OPTIONS_STAMP
  )
}
