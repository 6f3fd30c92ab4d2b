import type { AuthOperationSnapshot, AuthOperationStatus } from '#bridge/platform-auth-channel.ts'
import { platformDisplayName } from '../../../../domain/platform-catalogue.ts'

const FAILURES: Partial<Record<AuthOperationStatus, string>> = {
  error: '授权失败',
  timeout: '授权超时',
  cancelled: '授权已取消',
}

/** Why a login has ended without an account. Empty for any other. */
export function failureText(operation: AuthOperationSnapshot | null): string {
  const failure = operation && FAILURES[operation.status]
  if (!operation || !failure) return ''
  const closed = operation.windowClosed ? ' 登录窗口已关闭，本次授权未完成。' : ''
  return `${platformDisplayName(operation.platformKey)}${failure}：${operation.message}${closed}`
}
