import { isRecord } from '#bridge/shapes.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import type { Failure } from '../core/failure-table.ts'
import { findJson } from '../core/foreign-data.ts'
import type { HttpFetch } from '../core/http.ts'
import { deadline } from '../core/timers.ts'

const SERVICE_TIMEOUT_MS = 20_000

/** How one kind of request to the service fails. */
export interface ServiceFailures {
  /** There was no answer. */
  unavailable: Failure
  /** The answer is no JSON. */
  unreadable: Failure
  /** A 204 is an answer too. */
  allowsEmpty?: true
  /** The service refused, with this status and whatever its reply holds. */
  refused: (status: number, reply: unknown) => Failure
}

/** A failed request; `status` tells how the service refused it, if it answered at all. */
export class ServiceRequestError extends UserFacingError {
  readonly status: number | undefined

  constructor([code, message]: Failure, status?: number, cause?: unknown) {
    super(code, message, { cause })
    this.status = status
  }
}

export interface ServiceRequest {
  /** Below the service's `/api`. */
  path: string
  token: string
  method?: 'GET' | 'POST'
  /** Sent as JSON. */
  body?: unknown
}

/** Sends one request for the signed-in user and answers the JSON reply. */
export async function askService(
  { apiBase, fetch }: { apiBase: string; fetch: HttpFetch },
  { path, token, method = 'GET', body }: ServiceRequest,
  failures: ServiceFailures,
): Promise<unknown> {
  let response: Response
  let text: string
  try {
    response = await fetch(`${apiBase}/api${path}`, {
      method,
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': 'application/json',
        'X-VYR-Client': 'desktop',
      },
      ...(body !== undefined && { body: JSON.stringify(body) }),
      redirect: 'manual',
      signal: deadline(SERVICE_TIMEOUT_MS),
    })
    text = await response.text()
  } catch (error) {
    throw new ServiceRequestError(failures.unavailable, undefined, error)
  }
  const reply = findJson(text)
  const { ok, status } = response
  if (!ok) throw new ServiceRequestError(failures.refused(status, reply), status)
  if (reply === undefined && !(status === 204 && failures.allowsEmpty)) {
    throw new ServiceRequestError(failures.unreadable, status)
  }
  return reply
}

const REFUSALS: Record<number, Failure> = {
  401: ['SESSION_EXPIRED', '登录已失效，请重新登录客户端'],
  403: ['FORBIDDEN', '当前账号没有此操作权限'],
  404: ['ACCOUNT_NOT_FOUND', '账号不存在或不属于当前用户'],
}

/** Whether the client's own login has ended, and with it every right to go on. */
export function isSignedOut(error: unknown): boolean {
  return error instanceof UserFacingError && error.code === 'SESSION_EXPIRED'
}

/** Conflicts after which the service will never take the account. */
const FINAL_CONFLICTS = new Map<unknown, Failure>([
  [
    'PLATFORM_ACCOUNT_LIMIT_REACHED',
    [
      'PLATFORM_ACCOUNT_LIMIT_REACHED',
      '该平台账号已达上限，请返回列表刷新、换绑或解绑账号，或联系管理员调整上限。',
    ],
  ],
  ['ACCOUNT_UNBOUND', ['ACCOUNT_UNBOUND', '该账号已解绑，请返回列表重新添加账号。']],
])

const CONFLICT: Failure = ['ACCOUNT_CHANGED', '账号状态已变化，请刷新账号列表后重试']

/** The failures of what the console asks about bound accounts. */
export const ACCOUNT_REQUEST_FAILURES: ServiceFailures = {
  unavailable: ['CLOUD_UNAVAILABLE', '无法连接服务，请检查网络后重试'],
  unreadable: ['INVALID_SERVER_RESPONSE', '服务响应格式无效'],
  refused(status, reply) {
    if (status === 409) return (isRecord(reply) && FINAL_CONFLICTS.get(reply.code)) || CONFLICT
    return REFUSALS[status] ?? ['CLOUD_REQUEST_FAILED', '账号信息同步失败，请重试']
  },
}

/** The failures of a check that the service has ordered; it learns their codes. */
export const LOGIN_CHECK_FAILURES: ServiceFailures = {
  ...ACCOUNT_REQUEST_FAILURES,
  allowsEmpty: true,
  refused: (status) => REFUSALS[status] ?? ['CLOUD_REQUEST_FAILED', '账号状态同步失败，请重试'],
}
