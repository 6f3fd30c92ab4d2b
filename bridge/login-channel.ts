import {
  channelError,
  parseChannelRequest,
  type ChannelFailures,
  type SendRequest,
} from './channel.ts'
import { isRecord, isText, oneOf } from './shapes.ts'

/** Signs the desktop client in. The only channel that rejects the call instead of answering a reply. */
export const LOGIN_CHANNEL = 'vyr:login'

const DESKTOP_LOGIN_ROLES = ['client', 'agent', 'partner'] as const

export interface LoginUser {
  id: string
  username: string
  role: (typeof DESKTOP_LOGIN_ROLES)[number]
  loginUsername?: string
  [member: string]: unknown
}

export interface ClientLoginResult {
  token: string
  user: LoginUser
}

export interface LoginFacet {
  signIn(username: string, password: string): Promise<ClientLoginResult>
  /** Turns a console token into a session that belongs to this computer's registration. */
  resume(token: string): Promise<ClientLoginResult>
}

export function loginFacet(send: SendRequest): LoginFacet {
  const login = (request: Record<string, unknown>) => send(request) as Promise<ClientLoginResult>
  return {
    signIn: (username, password) => login({ action: 'signIn', username, password }),
    resume: (token) => login({ action: 'resume', token }),
  }
}

export const LOGIN_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能登录客户端' },
  request: { code: 'LOGIN_REQUEST_INVALID', message: '登录请求无效' },
  general: { code: 'LOGIN_FAILED', message: '登录失败，请稍后重试' },
}

const ACTIONS = ['signIn', 'resume'] as const
const KEYS = ['action', 'username', 'password', 'token']

/** Tells the action only: a call may be overtaken before its arguments matter. */
export function parseLoginRequest(value: unknown): {
  action: (typeof ACTIONS)[number]
  request: Record<string, unknown>
} {
  return parseChannelRequest(value, ACTIONS, KEYS, LOGIN_FAILURES)
}

export function parseSignIn(request: Record<string, unknown>): {
  username: string
  password: string
} {
  const { username, password } = request
  if (!isText(username, 0, 100) || !isText(password, 0, 128)) {
    throw channelError({ code: 'LOGIN_REQUEST_INVALID', message: '登录信息无效' })
  }
  return { username, password }
}

export function parseResume(request: Record<string, unknown>): { token: string } {
  const { token } = request
  if (!isText(token, 8, 8192)) {
    throw channelError({ code: 'LOGIN_REQUEST_INVALID', message: '登录状态无效' })
  }
  return { token }
}

/** The user of a sign-in reply. Members that the client doesn't read pass through as they came. */
export function isLoginUser(value: unknown): value is LoginUser {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    typeof value.username === 'string' &&
    oneOf(DESKTOP_LOGIN_ROLES)(value.role)
  )
}
