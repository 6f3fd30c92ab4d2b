import { UserFacingError } from '#bridge/user-facing-error.ts'
import { failuresFrom } from '../../core/failure-table.ts'

const OTHER_ACCOUNT =
  '无法确认这是原媒体账号，未覆盖原登录凭证。请登录原账号；更换媒体账号请使用明确的换绑操作'

/** What the credential vault tells the user, by what went wrong. One code may have several texts. */
const FAILURES = {
  encryptionUnavailable: ['ENCRYPTION_UNAVAILABLE', '系统安全存储不可用，无法保存或读取登录凭证'],
  invalidId: ['INVALID_ID', '账号标识无效'],
  invalidName: ['INVALID_NAME', '请输入 1 至 100 字的账号名称'],
  noCookies: ['INVALID_COOKIES', '登录凭证为空或格式无效'],
  noCookie: ['INVALID_COOKIES', '登录凭证格式无效'],
  invalidExpiry: ['INVALID_COOKIES', '登录凭证有效期无效'],
  cookiesTooLarge: ['INVALID_COOKIES', '登录凭证过大'],
  invalidIdentity: ['INVALID_IDENTITY', '媒体账号身份无效'],
  invalidSync: ['INVALID_SYNC', '同步任务无效'],
  refreshAndReplace: ['INVALID_SYNC', '同步任务不能同时刷新和换绑'],
  invalidVerification: ['INVALID_VERIFICATION', '缺少登录凭证检查时间'],
  readFailed: ['VAULT_READ_FAILED', '无法读取本机登录凭证'],
  comparisonFailed: ['VAULT_READ_FAILED', '无法核对本机已有媒体账号'],
  unreadable: ['VAULT_UNREADABLE', '本机登录凭证损坏或无法解密，原文件已保留'],
  encryptFailed: ['VAULT_ENCRYPT_FAILED', '系统安全存储加密失败，原登录凭证未更改'],
  writeFailed: ['VAULT_WRITE_FAILED', '保存本机登录凭证失败，原登录凭证未更改'],
  removeFailed: ['VAULT_WRITE_FAILED', '移除本机登录凭证失败'],
  platformMismatch: ['PLATFORM_MISMATCH', '同一账号标识不能更换平台'],
  identityChanged: ['PLATFORM_ACCOUNT_IDENTITY_CHANGED', OTHER_ACCOUNT],
  /** Beyond doubt: what is published in that login's window goes out in the other account. */
  anotherAccount: ['PUBLISH_ACCOUNT_SESSION_CHANGED', OTHER_ACCOUNT],
  legacyIdentityUnproven: [
    'PLATFORM_ACCOUNT_IDENTITY_CHANGED',
    '该账号为早期版本绑定的旧凭证，未能通过原登录状态确认媒体账号身份（可能原登录已失效或网络异常），未覆盖原登录凭证。可先重试刷新，或点击「换绑」重新绑定以升级凭证',
  ],
  alreadyBound: [
    'PLATFORM_ACCOUNT_ALREADY_BOUND',
    '这个媒体账号已在本机绑定，请使用原账号行；原登录凭证和任务已保留',
  ],
  replacedChanged: ['ACCOUNT_CHANGED', '待换绑的本机账号已变化，请刷新后核对'],
  syncOutdated: ['ACCOUNT_CHANGED', '本机账号已更新，请重新同步'],
  bindingChanged: ['CREDENTIAL_CHANGED', '账号授权已变化，未覆盖新的登录凭证'],
  sessionChanged: ['CREDENTIAL_CHANGED', '账号登录已更新，未覆盖新的登录凭证，请重新打开发布页'],
  missing: ['CREDENTIAL_MISSING', '当前电脑没有此账号的登录凭证'],
} as const

export const vaultFailure = failuresFrom(FAILURES)

/** Whether a login is damaged, so that only its removal helps. */
export function isUnreadable(error: unknown): boolean {
  return error instanceof UserFacingError && error.code === 'VAULT_UNREADABLE'
}

/**
 * A newer browser may report cookies that this client can't keep. The detail names the broken rule, so
 * that users can tell us.
 */
export function incompatibleCookie(detail: string): UserFacingError {
  return new UserFacingError(
    'INVALID_COOKIES',
    `登录凭证格式不兼容（${detail}），请更新客户端后重新授权；若仍失败，请反馈此诊断信息`,
  )
}
