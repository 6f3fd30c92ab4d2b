import type { BridgeReply } from '#bridge/channel.ts'
import type { PlatformAuthFacet } from '#bridge/platform-auth-channel.ts'
import { endSession } from '../../api/request.ts'
import { desktopBridge } from '../../session/bridge.ts'
import { detectRuntime } from '../../session/runtime-mode.ts'
import { getSessionToken } from '../../session/session-store.ts'

/** A refusal of the host's account authorisation, or of the console on the way there. */
export class PlatformAuthError extends Error {
  readonly code: string

  constructor(code: string, message: string) {
    super(message)
    this.name = 'PlatformAuthError'
    this.code = code
  }
}

/** The one way to the host's platform accounts. A reply for a former login is never handed on. */
export async function callPlatformAuth<T>(
  call: (auth: PlatformAuthFacet, token: string) => Promise<BridgeReply<T>>,
): Promise<T> {
  const auth = desktopBridge()?.auth
  const token = getSessionToken()
  if (!auth || !detectRuntime().capabilities.platformAuth) {
    throw new PlatformAuthError(
      'NATIVE_AUTH_REQUIRED',
      '账号授权必须在桌面客户端中执行，云端网页不会打开用户本机浏览器。',
    )
  }
  if (!token) throw new PlatformAuthError('SESSION_EXPIRED', '请重新登录客户端')

  const reply = await call(auth, token)
  if (getSessionToken() !== token) {
    throw new PlatformAuthError('SESSION_CHANGED', '登录账号已变化，请刷新页面')
  }
  if (reply.ok) return reply.data
  if (reply.code === 'SESSION_EXPIRED') endSession()
  throw new PlatformAuthError(reply.code, reply.message)
}
