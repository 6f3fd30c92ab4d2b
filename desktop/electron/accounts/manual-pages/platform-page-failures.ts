import { UserFacingError } from '#bridge/user-facing-error.ts'
import { failuresFrom } from '../../core/failure-table.ts'
import { safeAuthLoadErrorDetails } from '../outside-windows/auth-load-error.ts'
import type { PagePurpose } from './page-addresses.ts'

/** What opening a platform's own page tells the user, by what went wrong. */
const FAILURES = {
  purposeInvalid: ['INVALID_REQUEST', '平台页面用途无效'],
  accountExpired: ['ACCOUNT_EXPIRED', '此账号需要重新绑定，请先点击“重新绑定”'],
  loginChanged: ['SESSION_CHANGED', '登录账号已变化，请刷新页面'],
  loginMissing: ['CREDENTIAL_MISSING', '当前电脑没有此账号的登录凭证，请先点击“刷新”或“重新绑定”'],
  platformMismatch: ['PLATFORM_MISMATCH', '本机凭证与账号平台不一致，请重新绑定'],
  notSynced: ['ACCOUNT_CHANGED', '此账号尚未同步完成，请先同步账号后再打开发布页'],
  loginExpired: ['CREDENTIAL_EXPIRED', '此账号的本机登录凭证已过期，请先点击“刷新”重新登录'],
  overtaken: ['SESSION_CHANGED', '发布页已关闭或登录状态已变化，请重新打开'],
  closed: ['PAGE_CLOSED', '平台页已关闭，请重新打开'],
  superseded: ['CREDENTIAL_CHANGED', '已有新登录窗口，未覆盖当前登录凭证'],
} as const

export const pageFailure = failuresFrom(FAILURES)

/** By the browser's name for what went wrong with a load. */
const LOAD_FAILURES: [name: RegExp, code: string, detail: string][] = [
  [/^ERR_(?:CONNECTION_)?TIMED_OUT$/u, 'PUBLISH_PAGE_TIMEOUT', '加载超时，请检查网络后重试。'],
  [
    /^ERR_NAME_(?:NOT_RESOLVED|RESOLUTION_FAILED)$/u,
    'PUBLISH_PAGE_DNS_FAILED',
    '无法解析平台地址，请检查网络或 DNS 后重试。',
  ],
  [
    /^ERR_(?:CERT_[A-Z_]+|SSL_PROTOCOL_ERROR)$/u,
    'PUBLISH_PAGE_TLS_FAILED',
    '安全连接校验失败，请检查电脑时间和网络；不要忽略证书警告。',
  ],
  [
    /^ERR_(?:INTERNET_DISCONNECTED|CONNECTION_(?:REFUSED|RESET|CLOSED)|(?:PROXY|TUNNEL)_CONNECTION_FAILED)$/u,
    'PUBLISH_PAGE_NETWORK_FAILED',
    '网络连接失败，请检查网络或代理后重试。',
  ],
  [
    /^ERR_(?:BLOCKED_BY_(?:CLIENT|RESPONSE)|HTTP_RESPONSE_CODE_FAILURE)$/u,
    'PUBLISH_PAGE_ACCESS_BLOCKED',
    '未返回可用页面，请稍后重试，或从“打开发布页”的顶部菜单进入平台首页。',
  ],
  [/^/u, 'PUBLISH_PAGE_OPEN_FAILED', '暂时未能打开，请稍后重试。'],
]

/**
 * Why a platform's page didn't open, in words that hold nothing of the page or the login. `stage` tells
 * whether the window still received its login or loaded already.
 */
export function platformPageOpenError(
  error: unknown,
  { purpose = 'editor', stage = 'load' }: { purpose?: PagePurpose; stage?: 'credentials' | 'load' },
): UserFacingError {
  if (error instanceof UserFacingError) return error
  const [code, detail] =
    stage === 'credentials'
      ? ['PUBLISH_PAGE_SESSION_FAILED', '未能载入此账号的登录状态，请返回账号列表刷新授权后重试。']
      : loadFailure(error)
  const page = purpose === 'qualification' ? 'B站转正答题页' : '平台页面'
  return new UserFacingError(code, `${page}${detail}（${code}）`, { cause: error })
}

function loadFailure(error: unknown): [code: string, detail: string] {
  const timedOut = error instanceof Error && error.name === 'TimeoutError'
  const name = timedOut ? 'ERR_TIMED_OUT' : (safeAuthLoadErrorDetails(error).networkCode ?? '')
  const [, code, detail] = LOAD_FAILURES.find(([names]) => names.test(name))!
  return [code, detail]
}
