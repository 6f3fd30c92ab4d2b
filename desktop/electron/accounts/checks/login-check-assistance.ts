import { randomUUID } from 'node:crypto'
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { HttpFetch } from '../../core/http.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import type { CheckedLogin } from './hidden-window-probe.ts'
import { askService, type ServiceFailures } from '../service-request.ts'

export interface LoginCheckAssistanceOptions {
  apiBase: string
  fetch: HttpFetch
  /** Takes what became of the assistance's advice. */
  onDiagnostic: (event: Record<string, unknown>) => void
}

/** The assistance stops asking when it sees certain codes, so the service's own are kept. */
const FAILURES: ServiceFailures = {
  unavailable: ['CLOUD_UNAVAILABLE', 'AI 兜底服务暂不可用'],
  unreadable: ['INVALID_SERVER_RESPONSE', 'AI 兜底响应格式无效'],
  refused(_status, reply) {
    const { code, message } = membersOf(reply)
    return [
      typeof code === 'string' ? code : 'CLOUD_REQUEST_FAILED',
      typeof message === 'string' ? message : 'AI 兜底请求失败',
    ]
  },
}

/** Access to the service's assistance for the check of one account. */
export function loginCheckAssistance(
  options: LoginCheckAssistanceOptions,
  { ownerId, token, commandId }: Pick<ControlCommandContext, 'ownerId' | 'token' | 'commandId'>,
): CheckedLogin['assistance'] {
  return {
    aiAssistTaskId: randomUUID(),
    aiAssistRequest: (payload) =>
      askService(
        options,
        { path: '/desktop/ai-assist', token, method: 'POST', body: payload },
        FAILURES,
      ),
    onAiAssistTelemetry(event) {
      if (!isRecord(event)) return
      const details = { ...(isRecord(event.details) && event.details), commandId }
      // The check runs outside any call of a window, so the event itself must tell whose it is.
      options.onDiagnostic({ ...event, ownerId, details })
    },
  }
}
