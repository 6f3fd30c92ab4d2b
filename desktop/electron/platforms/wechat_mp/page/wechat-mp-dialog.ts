/**
 * The two dialogs that publish. Either is known only when it is built exactly as expected: one more
 * control could be a way to notify every follower, which can't be taken back.
 */
import { all, innermost, only } from '../../../page/elements.ts'
import { isVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { BUTTON_LIKE, DIALOGS, publishLabel } from '../../kit/staged/page/publish-controls.ts'
import type { PlatformProblem } from '../../kit/staged/staged-commands.ts'
import type { PromptType } from '../wechat-mp-commands.ts'
import { FINAL_STEP } from '../wechat-mp-intent.ts'
import { publicationMarks } from './wechat-mp-marks.ts'
import { childOf, shown } from './wechat-mp-page.ts'
import { confirmationPrompt } from './wechat-mp-prompts.ts'
import { readNotification, SETTINGS, type Switch } from './wechat-mp-switches.ts'

export const OPTIONS_UNSUPPORTED = {
  code: 'PUBLICATION_OPTIONS_UNSUPPORTED',
  message: '公众号发表设置未能明确核对为不群发、不分组、不定时，未继续发表，请检查保留的窗口',
}
const COMPLIANCE_PROMPT = {
  code: 'PUBLICATION_COMPLIANCE_PROMPT',
  message: '公众号弹出关键词合规提示，请在保留窗口核对正文并确认是否继续保存或修改后重试',
}

const WRAPPER = '.weui-desktop-dialog__wrp'
const HEADER = '.weui-desktop-dialog__hd'
const ROOT = 'div[data-transfer="true"]:is(.new_mass_send_dialog,.double_check_dialog)'
const FOOTER_BUTTON = 'button[type="button"].weui-desktop-btn'
const UNNOTIFIED_DESCRIPTIONS = new Set([
  '内容将展示在公众号主页，若允许平台推荐，内容有可能被推荐至看一看或其他推荐场景。',
  '内容发表后将展示在服务号主页',
])

export type PublicationDialog =
  | { kind: 'unknown'; error: PlatformProblem }
  | { kind: 'prompt'; promptType: PromptType | 'editor-picker' }
  | { kind: 'publish-options'; dialog: HTMLElement; button: HTMLElement; notification: Switch }
  | { kind: typeof FINAL_STEP; button: HTMLElement }

export function openDialogs(): HTMLElement[] {
  return innermost(shown(DIALOGS))
}

/** Undefined while no dialog is open. */
export function publicationDialog(): PublicationDialog | undefined {
  // A prompt may open between two commands; it is then answered at the next poll.
  const prompt = confirmationPrompt()
  if (prompt) return { kind: 'prompt', promptType: prompt.promptType }
  const dialogs = openDialogs()
  const [dialog, another] = dialogs
  if (!dialog) return undefined
  const read = !another && dialog.matches('.weui-desktop-dialog') ? readDialog(dialog) : undefined
  if (read) return read
  // The editor has many dialogs of its own. Before the first publish click none of them can send anything.
  return publicationMarks().__vyrWechatMpSubmitted || dialogs.some(isPublicationDialog)
    ? { kind: 'unknown', error: OPTIONS_UNSUPPORTED }
    : { kind: 'prompt', promptType: 'editor-picker' }
}

/** What the first publish click may lead to, and a person may leave again. */
export function leavableDialog(): HTMLElement | undefined {
  return (
    confirmationPrompt()?.dialog ??
    openDialogs().find((dialog) => isPublicationDialog(dialog) || isCompliancePrompt(dialog))
  )
}

function isPublicationDialog(dialog: HTMLElement): boolean {
  return dialog.closest(ROOT) !== null
}

function readDialog(dialog: HTMLElement): PublicationDialog | undefined {
  const wrapper = dialog.parentElement
  const root = wrapper?.parentElement
  const heading = childOf(childOf(dialog, HEADER), 'h3.weui-desktop-dialog__title')
  const title = isVisible(heading, SHOWN) ? wordsOf(heading) : ''
  if (!wrapper?.matches(WRAPPER) || !root?.matches(ROOT)) {
    return isCompliancePrompt(dialog) ? { kind: 'unknown', error: COMPLIANCE_PROMPT } : undefined
  }

  const body = childOf(dialog, '.weui-desktop-dialog__bd')
  const footer = childOf(dialog, '.weui-desktop-dialog__ft')
  if (title !== '发表' || !body || !footer) return undefined
  if (root.matches('.double_check_dialog')) {
    const button = actionButton(footer, '继续发表')
    const isKnown = button && saysUnnotified(body) && all(dialog, SETTINGS).length === 0
    return isKnown ? { kind: FINAL_STEP, button } : undefined
  }
  const button = actionButton(footer, '发表')
  const notification = readNotification(dialog, body)
  const isKnown =
    root.matches('[v-transfer-dom="#vue_app"]') && only(all(footer, '.mass-send__footer'))
  return isKnown && button && notification
    ? { kind: 'publish-options', dialog, button, notification }
    : undefined
}

/** Where the footer offers only it and a way back. */
function actionButton(footer: HTMLElement, label: string): HTMLElement | undefined {
  const buttons = shown(BUTTON_LIKE, footer)
  const find = (kind: string, wanted: string) =>
    buttons.find(
      (button) =>
        button.matches(`${FOOTER_BUTTON}.weui-desktop-btn_${kind}`) &&
        publishLabel(button) === wanted,
    )
  return buttons.length === 2 && find('default', '取消') ? find('primary', label) : undefined
}

function saysUnnotified(body: HTMLElement): boolean {
  const container =
    body.childElementCount === 1 ? childOf(body, '.double_check_container') : undefined
  const detail = childOf(container, '.weui-desktop-detail.publish_container.publish_no_notify')
  return (
    detail !== undefined &&
    wordsOf(childOf(container, '.weui-desktop-msg')) === '未开启群发通知' &&
    UNNOTIFIED_DESCRIPTIONS.has(wordsOf(childOf(detail, 'span'))) &&
    wordsOf(only(shown('a.js_check_detail', detail))) === '查看详情'
  )
}

function isCompliancePrompt(dialog: HTMLElement): boolean {
  const labels = new Set(
    shown('button,[role="button"],a.weui-desktop-btn', dialog).map(publishLabel),
  )
  return (
    wordsOf(dialog.querySelector(HEADER)).includes('关键词提示') &&
    /继续保存|国家机关|不当使用|敏感词|违规/u.test(wordsOf(dialog)) &&
    labels.has('继续保存') &&
    labels.has('取消')
  )
}
