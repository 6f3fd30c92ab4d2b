/**
 * WeChat notifies every follower unless that is switched off, and a notification can't be taken back.
 * Nobody knows what an unknown control does before then, so only the last step may be assisted.
 */
import { all, ancestorsOf } from '../../../../page/elements.ts'
import { compact } from '../../../../page/page-text.ts'
import { heldNodes } from './named-nodes.ts'

const STEPS_BEFORE = 'primary,publish-options'
const UNNOTIFIED = '未开启群发通知'
const NOTIFIES = /群发|通知|推送/u
/** Around a control that has these nearby lies more than a confirmation. */
const FIELDS =
  'input:not([type="button"],[type="submit"]),select,textarea,[contenteditable="true"],[role="checkbox"],[role="switch"],[role="radio"]'
const MAX_DEPTH = 8

/** Whether the held control only confirms a publication that notifies nobody. */
export function judgeWechatLastStep({ nonce }: { nonce: unknown }) {
  const { __vyrWechatMpSubmitted: intent, __vyrAiSubmitControl: held } = heldNodes()
  // Only the platform's guard records the options' step, and only with the notification read as off.
  const isSwitchedOff = intent?.nonce === nonce && intent?.steps?.join() === STEPS_BEFORE
  if (!isSwitchedOff || !held || NOTIFIES.test(held.label)) return { isDue: false }
  const confirmation = ancestorsOf(held.control, MAX_DEPTH).find((around) =>
    compact(around.innerText).includes(UNNOTIFIED),
  )
  return { isDue: confirmation !== undefined && all(confirmation, FIELDS).length === 0 }
}
