/** The questions that WeChat may ask after the first publish click. Each is known only as a whole. */
import { WECHAT_USE_STATEMENT } from '../../../core/settings/wechat-statement.ts'
import { innermost, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import { publishLabel } from '../../kit/staged/page/publish-controls.ts'
import { ARTICLE, DIALOG, shown } from './wechat-mp-page.ts'

const SOURCE_NOTICE = canonicalText(
  '若你发表的内容涉及国内外时事、公共政策、社会事件或内容由AI生成等，需对创作来源进行声明。如无需声明，可直接发表。',
)
const STATEMENT = canonicalText(WECHAT_USE_STATEMENT.join(''))
const SCAN_CODES = '.safe_check,.qrcode_scan,.bind-snap__main'
const SCAN_WORDS = /管理员.*扫码|扫描成功.*手机.*确认/u

interface Question {
  dialog: HTMLElement
  button: HTMLElement
}

export type Prompt =
  | ({ promptType: 'creation-source' } & Question)
  | ({ promptType: 'wechat-declaration'; isKnown: boolean } & Question)
  | { promptType: 'admin-scan'; dialog: HTMLElement }

export function confirmationPrompt(): Prompt | undefined {
  const source = creationSourcePrompt()
  if (source) return { promptType: 'creation-source', ...source }
  const dialog = soleDialog(`${DIALOG},.dialog,.dialog_wrp`)
  if (!dialog) return undefined
  const statement = only(shown('.publish_dialog__hint', dialog))
  const button = statement && agreeButtonOf(dialog)
  if (button) {
    const isKnown = wordsOf(statement) === STATEMENT
    return { promptType: 'wechat-declaration', dialog, button, isKnown }
  }
  const asksForScan = shown(SCAN_CODES, dialog).length > 0 && SCAN_WORDS.test(wordsOf(dialog))
  return asksForScan ? { promptType: 'admin-scan', dialog } : undefined
}

/** Its button leads to the declaration. The other one would publish at once, and is never offered. */
export function creationSourcePrompt(): Question | undefined {
  const dialog = soleDialog(DIALOG)
  if (!dialog || !wordsOf(dialog).includes(SOURCE_NOTICE)) return undefined
  if (shown('input,select,textarea', dialog).length > 0) return undefined
  const button = buttonAmong(shown('button,[role="button"]', dialog), '去声明', '无需声明并发表')
  return button && { dialog, button }
}

function agreeButtonOf(dialog: HTMLElement): HTMLElement | undefined {
  return buttonAmong(shown('button,a[role="button"],a.btn', dialog), '同意以上声明', '取消')
}

function soleDialog(selector: string): HTMLElement | undefined {
  return only(innermost(shown(selector).filter((dialog) => !dialog.closest(ARTICLE))))
}

/** The wanted button, where the dialog offers nothing but it, its alternative and a way to close. */
function buttonAmong(buttons: HTMLElement[], wanted: string, alternative: string) {
  const named = (label: string) => only(buttons.filter((button) => publishLabel(button) === label))
  const known = new Set(['', '关闭', wanted, alternative])
  const isAsKnown = named(alternative) && buttons.every((button) => known.has(publishLabel(button)))
  return isAsKnown ? named(wanted) : undefined
}
