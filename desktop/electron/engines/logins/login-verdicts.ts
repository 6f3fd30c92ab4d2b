import { isEngineFailure } from '../engine-failure.ts'
import type { LoginVerdict } from './engine-login-types.ts'

export const MISSING: LoginVerdict = { status: 'missing', message: '需要登录', code: '' }
export const READY: LoginVerdict = { status: 'ready', message: '已登录', code: '' }

export const CHALLENGED: LoginVerdict = {
  status: 'waiting',
  message: '请在引擎窗口完成验证，已保存的会话保留',
  code: 'ENGINE_VERIFICATION_REQUIRED',
}

export const SIGNED_OUT: LoginVerdict = {
  status: 'waiting',
  message: '网页要求登录，请打开引擎窗口继续',
  code: 'ENGINE_LOGIN_REQUIRED',
}

export const NOT_READY = 'ENGINE_PAGE_NOT_READY'

const ASSISTANCE_HINTS = new Map([
  ['login-required', '需重新登录'],
  ['verification-required', '需要人工验证'],
  ['qualification-required', '存在资质门槛'],
  ['account-banned', '账号状态受限'],
])

/** `autoCheck` is undefined where nothing is ever checked automatically. */
export function savedVerdict(autoCheck: boolean | undefined): LoginVerdict {
  const saved = { status: 'saved', code: '' } as const
  if (autoCheck === undefined) return { ...saved, message: '登录信息已保存，点击刷新检测' }
  return {
    ...saved,
    message: autoCheck ? '登录信息已保存，将在后台自动检测' : '等待当前任务结束后自动检测',
  }
}

export function openingVerdict(check: boolean): LoginVerdict {
  return { status: 'opening', message: check ? '正在检测' : '正在打开登录窗口', code: '' }
}

export function undecidedVerdict(hasSavedLogin: boolean): LoginVerdict {
  return {
    status: hasSavedLogin ? 'saved' : 'opening',
    message: '网页尚未完成登录检测，正在重试',
    code: NOT_READY,
  }
}

/** Of a check that ended undecided. */
export function unsettledVerdict(aiVerdict = ''): LoginVerdict {
  const hint = ASSISTANCE_HINTS.get(aiVerdict)
  const note = hint
    ? `（AI 辅助提示：可能${hint}；仅作提示、未清除已保存会话，请打开引擎窗口核实）`
    : ''
  return {
    status: 'error',
    message: `网页尚未就绪，无法确认登录状态；已保存的会话保留，可重试检测${note}`,
    code: NOT_READY,
  }
}

export function failedVerdict(error: unknown): LoginVerdict {
  if (isEngineFailure(error)) return { status: 'error', message: error.message, code: error.code }
  return { status: 'error', message: '引擎检测未完成，请重试', code: 'ENGINE_CHECK_FAILED' }
}

/** The work was called off, which says nothing about the login. */
export function isCalledOff(error: unknown): boolean {
  return isEngineFailure(error) && ['SESSION_CHANGED', 'MONITOR_CANCELLED'].includes(error.code)
}
