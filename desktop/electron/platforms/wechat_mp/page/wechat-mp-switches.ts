/** The switches of the publication's options: notifying all followers or a group, and scheduling. */
import { all, only } from '../../../page/elements.ts'
import { isVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { childOf, childrenOf, shown } from './wechat-mp-page.ts'

export const SETTINGS =
  'input:not([type="button"],[type="submit"]),select,textarea,[role="checkbox"],[role="switch"],[role="radio"]'

const FIELD = '.weui-desktop-form__control-group'

export interface Switch {
  field: HTMLElement
  toggle: HTMLElement
  input: HTMLInputElement
  isOn: boolean
}

/** The switch that notifies all followers, if the dialog has no other setting that is on or unknown. */
export function readNotification(dialog: HTMLElement, body: HTMLElement): Switch | undefined {
  const form = descend(body, '.mass-send', '.mass-send__form', 'form')
  const notifyField = descend(
    form,
    '.mass-send__td',
    `.mass_send__notify.publish_container${FIELD}`,
  )
  const rows = childrenOf(form, '.mass-send__td-setting')
  const groupRows = rows.filter((row) => row.matches('.group_setting'))
  const scheduleFields = rows
    .flatMap((row) => childrenOf(row, `.publish_container${FIELD}`))
    .filter((field) => labelOf(field) === '定时发表')

  const notification = readField(notifyField, '群发通知')
  const schedule = readField(only(scheduleFields), '定时发表')
  const group = readField(childOf(only(groupRows), FIELD), '分组通知')
  if (!form || !notification || schedule?.isOn !== false) return undefined
  // The group's row shows only while the notification is on.
  const hasItsRows = notification.isOn
    ? rows.length === 2 && group?.isOn === false
    : rows.length === 1 && groupRows.length === 0
  if (!hasItsRows) return undefined

  const known = new Set<Element | undefined>(
    [notification, schedule, group].flatMap((read) => [read?.field, read?.input]),
  )
  const isFoldedAway = (element: Element) => {
    const setting = element.closest('.mass-send__group-setting')
    return setting?.parentElement === groupRows[0] && setting !== null && !isVisible(setting, SHOWN)
  }
  const controls = [...all(form, FIELD), ...all(dialog, SETTINGS)]
  return controls.every((control) => known.has(control) || isFoldedAway(control))
    ? notification
    : undefined
}

/** Whether the page offers to notify all followers, and would. However else its dialog is built. */
export function notifiesFollowers(): boolean {
  return shown(FIELD).some(
    (field) => labelOf(field) === '群发通知' && field.querySelector('input:checked') !== null,
  )
}

function readField(field: HTMLElement | undefined, name: string): Switch | undefined {
  if (!field || !isVisible(field, SHOWN) || labelOf(field) !== name) return undefined
  const toggle = descend(
    field,
    '.weui-desktop-form__controls',
    '.mass-send__timer-wrp',
    'label.weui-desktop-switch.weui-desktop-switch_loading',
  )
  const input = childOf(toggle, 'input[type="checkbox"].weui-desktop-switch__input')
  if (!toggle || !(input instanceof HTMLInputElement) || input.indeterminate) return undefined
  const isOn = input.checked
  const announced = input.getAttribute('aria-checked') ?? String(isOn)
  return announced === String(isOn) ? { field, toggle, input, isOn } : undefined
}

function labelOf(field: HTMLElement): string {
  return wordsOf(childOf(field, 'label.weui-desktop-form__label'))
}

function descend(from: HTMLElement | undefined, ...path: string[]): HTMLElement | undefined {
  return path.reduce((parent, selector) => childOf(parent, selector), from)
}
