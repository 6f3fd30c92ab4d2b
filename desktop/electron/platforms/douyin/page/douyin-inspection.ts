import { BUTTONS, isEnabled } from '../../kit/page/controls.ts'
import { allWordsOf } from '../../kit/page/page-basics.ts'
import type { Inspection, MediaKind, OfKind } from '../douyin-commands.ts'
import { findFields, findForm, valueOf } from './douyin-fields.ts'
import { classWith, find, MODAL, SHEET_CONTENT } from './douyin-search.ts'
import { fileInputs, kindOf } from './douyin-upload-entry.ts'
import { uploadedImages, uploadedVideo } from './douyin-uploads.ts'

const POPOVERS = `.semi-popover,.semi-popover-content,${classWith('popover-container', 'guide-popover')}`
const ACKNOWLEDGEMENTS = ['我知道了', '知道了', '好的', '跳过', '关闭引导']
const LOGIN_PATH = /\/(?:login|passport|sso)(?:\/|$)/iu
const MAX_PROMPT_LENGTH = 40

export const NOTHING_FOUND: Inspection = {
  ready: false,
  login: false,
  formReady: false,
  uploadReady: false,
  empty: false,
  ambiguous: false,
}

export function inspectPage(input: OfKind): Inspection {
  const kind = kindOf(input)
  const fields = findFields()
  const form = findForm(fields)
  const inputs = fileInputs(kind)
  const [formReady, uploadReady] = [form !== undefined, inputs.length === 1]
  const ready = formReady || uploadReady
  if (LOGIN_PATH.test(location.pathname) || (!ready && asksForLogin())) {
    return { ...NOTHING_FOUND, login: true }
  }
  if (fields.titles.length > 1 || fields.bodies.length > 1 || (!form && inputs.length > 1)) {
    return { ...NOTHING_FOUND, ambiguous: true }
  }
  const hasText = form !== undefined && Boolean(valueOf(form.title) || valueOf(form.body))
  return { ...NOTHING_FOUND, ready, formReady, uploadReady, empty: !hasText && !hasMedia(kind) }
}

/** They come up at any moment, over the very controls that they explain. */
export function dismissGuidePopovers(): void {
  for (const popover of find(POPOVERS, { outside: `${MODAL},${SHEET_CONTENT}` })) {
    find(BUTTONS, { within: popover, labels: ACKNOWLEDGEMENTS }).find(isEnabled)?.click()
  }
}

function asksForLogin(): boolean {
  return find('div,span,p,h1,h2,button', { saying: /扫码登录|验证码登录|手机号登录|请登录/u }).some(
    (prompt) => allWordsOf(prompt).length <= MAX_PROMPT_LENGTH,
  )
}

function hasMedia(kind: MediaKind): boolean {
  if (kind === 'video') return Object.values(uploadedVideo()).includes(true)
  const { count, pending, failed } = uploadedImages()
  return count > 0 || pending || failed
}
