import { engineFail } from '../../engines/engine-failure.ts'
import type { ServiceRequest } from '../monitor-context.ts'
import { callService, type ServiceAccess, type ServiceAnswer } from '../service-call.ts'

export const OPERATORS_ONLY = '此功能仅限代理商与合伙人账号使用'

const LIMITS = { timeoutMs: 45_000, unreachableMessage: '无法连接服务，请检查网络后重试' }
const ROUTES = [
  /^GET \/(?:auth\/me|monitor-training\/quote)$/u,
  /^POST \/desktop\/monitor-training\/tasks\/(?!\.\.?\/)[\w.:@-]+\/runs$/u,
  /^POST \/desktop\/monitor-training\/runs\/(?!\.\.?\/)[\w.:@-]+\/(?:next-question|progress|complete|cancel)$/u,
]

/** The one way in which training asks the service. It reaches a fixed list of paths. */
export function createTrainingRequest(access: ServiceAccess): ServiceRequest {
  return async (path, { method = 'GET', body } = {}) => {
    access.assertCurrent()
    if (!ROUTES.some((form) => form.test(`${method} ${path}`))) {
      engineFail('INVALID_REQUEST', '不支持的引导训练服务请求')
    }
    const answer = await callService(access, LIMITS, path, { method, body })
    if (answer.ok) return answer.reply ?? null
    const [code, message] = refusalOf(answer)
    if (code === 'OPERATOR_REQUIRED') access.endScope()
    engineFail(code, answer.text ?? message)
  }
}

/** The code, and the text for a service that gives none. */
function refusalOf({ status, code = 'CLOUD_REQUEST_FAILED' }: ServiceAnswer): [string, string] {
  if (status === 402) return ['INSUFFICIENT_CREDITS', '算力不足，无法继续动态追问']
  switch (`${status} ${code}`) {
    case '403 MONITOR_TRAINING_IMPERSONATED':
      return ['IMPERSONATION_READ_ONLY', '免密代登录会话不能执行本机引导训练']
    case '403 MONITOR_TRAINING_FORBIDDEN':
      return ['OPERATOR_REQUIRED', OPERATORS_ONLY]
    case '503 MODEL_NOT_CONFIGURED':
      return [code, '请先配置大模型后再运行动态追问']
    case '409 MONITOR_TRAINING_RUN_BUSY':
    case '409 MONITOR_TRAINING_RUN_ENDED':
      return [code, '训练状态已变化，请刷新重试']
    default:
      return [code, '引导训练请求未完成，请重试']
  }
}
