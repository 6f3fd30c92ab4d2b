import { parseSecureAddress } from '../../../core/outside-address.ts'
import { CHALLENGE_FRAME_HOST } from '../../../core/settings/outside-services.ts'
import { addressIn } from '../../../page/elements.ts'
import { compact, shownText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { RuntimeStateResult } from '../observer-contract.ts'
import { EDITORS, PLATFORMS_OWN, type ObservedPage } from './observed-page.ts'
import type { PlatformReader } from './platform-reader.ts'

const MAX_INSTRUCTION_LENGTH = 700
const CHALLENGE_INSTRUCTION =
  /请完成下方验证后继续操作|拖动左侧滑块使图片为正|拖动滑块完成拼图|请按顺序点击/u
const CHALLENGE_SUBJECT = /安全验证|验证码|验证后|滑块/u

const MAX_TOAST_LENGTH = 300
const TOASTS = '[role="alert"], .ant-message-error, .el-message--error, .toast-error, .vui_toast'
const CHALLENGE_TOAST = /安全验证|验证码|扫码验证|身份验证/u
/** Platforms warn of fraud in the same words, and ask for nothing. */
const WARNING = /勿|不要|不会|谨防|诈骗|公告/u
const DEMAND = /请(?:完成|进行|通过|输入)|已发送/u
const CHALLENGE_FRAME_TITLE = /^(?:百度)?(?:安全验证|验证码)$/u

const ACCOUNT_REQUIREMENTS = [
  /转正答题后才能发布专栏/u,
  /请先?(?:完善|补全)账号信息[，,]?解锁发布文章/u,
  /^(?:请|需要)先?(?:完成|进行)(?:实名|身份|创作者|账号)认证[后，,才以再]/u,
]

const DIALOGS = '.dialog, .dialog_wrp, .weui-desktop-dialog, [role="dialog"]'
const ADMIN_SCAN = /(?:管理员|运营者).*扫码|扫描成功.*手机.*确认/u
const SCAN_CODES = '.safe_check, .qrcode_scan, .bind-snap__main, img, canvas'

const APP_SCAN_LOGIN = /^(?:请使用|使用|请打开).{0,24}(?:App|APP|微信|客户端).{0,12}扫码登录$/u

/** What the page wants of a person, if anything. The order is that of urgency. */
export function findExternalState(
  page: ObservedPage,
  reader: PlatformReader,
  rowsOutrankRequirement = false,
): RuntimeStateResult | undefined {
  if (showsChallenge(page, reader)) return { state: 'verification' }
  const accountState = reader.findAccountState?.(page)
  if (accountState) return accountState
  if (!rowsOutrankRequirement && hasAccountRequirement(page)) return { state: 'account-action' }
  if (showsAdminScan(page)) return { state: 'admin-scan' }
  // Editors advertise their apps in the same words.
  const asksForScan = page.says((message) => APP_SCAN_LOGIN.test(message))
  return asksForScan && !document.querySelector(EDITORS) ? { state: 'login' } : undefined
}

export function hasAccountRequirement(page: ObservedPage): boolean {
  return page.says((message) => ACCOUNT_REQUIREMENTS.some((words) => words.test(message)))
}

function showsChallenge(page: ObservedPage, reader: PlatformReader): boolean {
  const panels = page.path === undefined ? undefined : reader.challengePanels
  return (
    page.says(isChallengeInstruction, MAX_INSTRUCTION_LENGTH) ||
    own(TOASTS).some(
      (toast) => mentions(toast, CHALLENGE_TOAST) && isChallengeToast(page.wordsIn(toast)),
    ) ||
    (panels !== undefined && own(panels).length > 0) ||
    own('iframe').some((frame) => isChallengeFrame(frame, page, reader))
  )
}

function isChallengeInstruction(text: string): boolean {
  return CHALLENGE_INSTRUCTION.test(text) && CHALLENGE_SUBJECT.test(text)
}

function isChallengeToast(text: string): boolean {
  if (text.length > MAX_TOAST_LENGTH || !CHALLENGE_TOAST.test(text)) return false
  return !WARNING.test(text) || DEMAND.test(text)
}

function isChallengeFrame(frame: HTMLElement, page: ObservedPage, reader: PlatformReader): boolean {
  if (CHALLENGE_FRAME_TITLE.test(compact(frame.title))) return true
  const source = parseSecureAddress(addressIn(frame, 'src', page.address)?.href ?? '')
  if (!source) return false
  if (source.host === CHALLENGE_FRAME_HOST && /^\/verify(?:\/|$)/u.test(source.pathname))
    return true
  return reader.isChallengeFrame?.(source) ?? false
}

function showsAdminScan(page: ObservedPage): boolean {
  return own(DIALOGS).some(
    (dialog) =>
      mentions(dialog, ADMIN_SCAN) &&
      ADMIN_SCAN.test(page.wordsIn(dialog)) &&
      dialog.querySelector(SCAN_CODES),
  )
}

/** To know whose words they are, the whole article must be read: that is asked only then. */
function mentions(element: Element, words: RegExp): boolean {
  // Of a long text `shownText` leaves out what the browser hasn't drawn yet.
  return words.test(shownText(element)) || words.test(compact(element.textContent))
}

function own(selector: string): HTMLElement[] {
  return allVisible(document, selector, PLATFORMS_OWN)
}
