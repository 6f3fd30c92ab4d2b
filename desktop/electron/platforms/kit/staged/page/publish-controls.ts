/** The controls that may publish, and which step of a publication each of them is. */
import { all, innermost } from '../../../../page/elements.ts'
import { scrollToCentre, uncoveredBox, type Box } from '../../../../page/hit-test.ts'
import { canonicalText } from '../../../../page/page-text.ts'
import { allVisible } from '../../../../page/visibility.ts'
import { controlLabel, guardedLabel, isEnabled } from '../../page/controls.ts'
import { SHOWN, wordsOf } from '../../page/page-basics.ts'

export const BUTTON_LIKE = 'button,[role="button"],a,input[type="submit"],input[type="button"]'
const FORM_BUTTONS = 'button,input[type="submit"],input[type="button"]'
export const DIALOGS = '[role="dialog"],.weui-desktop-dialog,.ant-modal,.el-dialog'
const HEADINGS =
  '[role="heading"],h1,h2,h3,.weui-desktop-dialog__title,.ant-modal-title,.el-dialog__title'
const OTHER_SUBJECT = /封面|图片|素材|创作来源/u
const PUBLISH_SUBJECT = /发布|发表|群发|投稿|提交审核/u
const CONFIRMS = /确认发布|确认群发|确认发表|确认并发布/u

export interface PublishControls {
  labels: readonly string[]
  /** The platform's own kind of dialog, besides the common ones. */
  dialog?: { container: string; heading: string }
  /** Another that holds the confirming control, known by the control's place alone. */
  preview?: string
  /** Decides before the common rule; undefined leaves a control to that. */
  stepOf?: (control: Element) => string | undefined
}

export function publishLabel(control: Element): string {
  return canonicalText(control.getAttribute('aria-label')) || controlLabel(control)
}

/** The publish control that an event comes from, if it comes from one. */
export function publishControlOf({ labels }: PublishControls, event: Event): Element | undefined {
  const target = event.target as Element
  const origin = event.type === 'submit' ? (event as SubmitEvent).submitter : target
  const controls = origin ? [origin.closest?.(BUTTON_LIKE)] : all(target, FORM_BUTTONS)
  const publishes = (control: Element) =>
    labels.includes(publishLabel(control)) || labels.includes(guardedLabel(control, labels))
  return controls.find((control) => control && publishes(control)) ?? undefined
}

/** One that the assistance has clicked has had its turn, under whatever name. */
export function visiblePublishControls({ labels }: PublishControls): HTMLElement[] {
  const controls = allVisible(document, BUTTON_LIKE, SHOWN).filter((control) =>
    labels.includes(publishLabel(control)),
  )
  return innermost(controls).filter(
    (control) => !control.closest('[data-vyr-ai-submit-clicked="1"]'),
  )
}

/** Empty for a control in a dialog that is about something else. */
export function publishStepOf({ dialog, stepOf }: PublishControls, control: Element): string {
  const own = stepOf?.(control)
  if (own !== undefined) return own
  const container = control.closest(dialog ? `${DIALOGS},${dialog.container}` : DIALOGS)
  if (!container) return 'primary'
  const subject = wordsOf(
    container.querySelector(dialog ? `${HEADINGS},${dialog.heading}` : HEADINGS),
  )
  if (OTHER_SUBJECT.test(subject)) return ''
  return PUBLISH_SUBJECT.test(subject) || CONFIRMS.test(publishLabel(control)) ? 'confirmation' : ''
}

/** The dialog in which a control stands. */
export function dialogOf({ dialog, preview }: PublishControls, control: Element) {
  const kinds = [DIALOGS, dialog?.container, preview].filter(Boolean)
  return control.closest(kinds.join()) ?? undefined
}

export function isDisabled(control: Element): boolean {
  return !isEnabled(control) || control.closest('[inert],[aria-disabled="true"]') !== null
}

/** Brings a control into view and answers its box, unless something covers it. */
export function wholeBox(control: Element): Box | undefined {
  scrollToCentre(control)
  return uncoveredBox(control)
}
