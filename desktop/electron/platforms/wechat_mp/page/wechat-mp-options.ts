/** Turns the notification of followers off, and sees it stay off, before the options may be sent. */
import { isDisabled } from '../../kit/staged/page/publish-controls.ts'
import { whatLacks } from '../../kit/staged/page/staged-guard.ts'
import type { OptionsRequest, OptionsState } from '../wechat-mp-commands.ts'
import { OPTIONS_STAMP, WECHAT_MP_NOTIFICATION_POLICY } from '../wechat-mp-intent.ts'
import { OPTIONS_UNSUPPORTED, publicationDialog } from './wechat-mp-dialog.ts'
import { finalIntentOf, guardStateOf, hasTakenSteps, publicationMarks } from './wechat-mp-marks.ts'
import { snapshotChanged } from './wechat-mp-snapshot.ts'
import type { Switch } from './wechat-mp-switches.ts'

const SWITCH_SETTLE_MS = 5000
const READS_NEEDED = 2

const NOT_READY = { known: true, ready: false }
const OUT_OF_ORDER = { ...OPTIONS_UNSUPPORTED, code: 'PUBLICATION_SEQUENCE_INVALID' }
const STILL_ON = { ...OPTIONS_UNSUPPORTED, code: 'NOTIFICATION_NOT_DISABLED' }

export function settleOptions(request: OptionsRequest): OptionsState {
  const { nonce } = request
  const submitted = finalIntentOf(nonce)
  if (submitted) return { ready: false, submitted }
  const open = publicationDialog()
  if (!open) return { known: false, ready: false }
  if (open.kind === 'unknown') return { ...NOT_READY, error: open.error }
  if (open.kind === 'prompt') return { ...NOT_READY, promptType: open.promptType }
  if (open.kind !== 'publish-options') return { known: true, ready: true }

  const state = guardStateOf(nonce)
  if (!state || !hasTakenSteps(nonce, 1) || notifies(state) || notifies(request)) {
    return { ...NOT_READY, error: OUT_OF_ORDER }
  }
  if (whatLacks(state)) return { ...NOT_READY, error: snapshotChanged(state.snapshot) }
  if (open.notification.isOn) return switchOff(open.notification, request)
  const { dialog } = open
  const reads = allOffReads(dialog, nonce) + 1
  publicationMarks().__vyrWechatMpNotificationVerified = {
    nonce,
    dialog,
    stamp: OPTIONS_STAMP,
    reads,
  }
  return {
    known: true,
    ready: reads >= READS_NEEDED,
    broadcast: false,
    grouped: false,
    scheduled: false,
  }
}

export function isVerifiedOff(dialog: Element, nonce: string): boolean {
  return allOffReads(dialog, nonce) >= READS_NEEDED
}

/** Whether a person has to switch it off: the run did once, and doesn't do so again. */
export function isBackOn(nonce: string): boolean {
  const changed = publicationMarks().__vyrWechatMpNotificationChanged
  return changed?.nonce === nonce && Date.now() - changed.at > SWITCH_SETTLE_MS
}

export function notifies({ notificationPolicy }: { notificationPolicy?: string }): boolean {
  return (notificationPolicy ?? WECHAT_MP_NOTIFICATION_POLICY) !== WECHAT_MP_NOTIFICATION_POLICY
}

/** A dialog that was rendered anew may have its defaults back. */
function allOffReads(dialog: Element, nonce: string): number {
  const verified = publicationMarks().__vyrWechatMpNotificationVerified
  return verified?.nonce === nonce && verified.dialog === dialog ? verified.reads : 0
}

/** The switch shows its change late, and a second click would turn it on again. */
function switchOff({ input, toggle }: Switch, { nonce, write }: OptionsRequest): OptionsState {
  const marks = publicationMarks()
  delete marks.__vyrWechatMpNotificationVerified
  if (marks.__vyrWechatMpNotificationChanged?.nonce === nonce) {
    return isBackOn(nonce) ? { ...NOT_READY, error: STILL_ON } : { ...NOT_READY, changing: true }
  }
  if (!write) return { ...NOT_READY, broadcast: true }
  if (isDisabled(input)) return { ...NOT_READY, error: STILL_ON }
  marks.__vyrWechatMpNotificationChanged = { nonce, at: Date.now() }
  toggle.click()
  return { ...NOT_READY, changed: true }
}
