import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

interface AssistPolicy {
  enabled: boolean
  disabledTargets: string[]
  probeEnabled: boolean
  probeDisabledTargets: string[]
}

export interface AssistCall {
  channel: string
  targetKey: string
  taskId: string
  verdict: unknown
  calledAt: number
}

export interface Assistance {
  policy: AssistPolicy
  calls: AssistCall[]
  /** How many calls the limits have refused. */
  rateLimited: { tasks: number; probes: number }
  /** Answers for the model. There is none here, so it knows nothing until a test says more. */
  decide: (payload: Record<string, unknown>) => Record<string, unknown>
}

const isChannel = oneOf(['publishing', 'monitor', 'probe'])
const HOUR_MS = 60 * 60 * 1000
export const LIMITS = { perTask: 8, perTargetHourly: 60 }
export const PROBE_LIMITS = { perTask: 6, perTargetHourly: 30 }

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  const { assistance } = store

  app.post('/desktop/ai-assist', async (c) => {
    caller(c)
    const payload = await readBody(c)
    const { schema, channel, targetKey, taskId, page, nodes } = payload
    if (
      schema !== 1 ||
      !isChannel(channel) ||
      !isText(targetKey, 1, 40) ||
      !isText(taskId, 1, 200) ||
      !isRecord(page) ||
      !Array.isArray(nodes)
    ) {
      throw new Refusal(400, '页面内容格式无效', 'AI_ASSIST_INVALID_INPUT')
    }
    const probing = channel === 'probe'
    if (!isEnabled(assistance.policy, probing, targetKey)) {
      throw new Refusal(503, 'AI 兜底已关闭', 'AI_ASSIST_DISABLED')
    }
    const { perTask, perTargetHourly } = probing ? PROBE_LIMITS : LIMITS
    const earlier = assistance.calls.filter((one) => (one.channel === 'probe') === probing)
    const limited = (message: string, code: string) => {
      assistance.rateLimited[probing ? 'probes' : 'tasks'] += 1
      return new Refusal(429, message, code)
    }
    if (earlier.filter((one) => one.taskId === taskId).length >= perTask) {
      throw limited('本次任务的 AI 兜底次数已用完', 'AI_ASSIST_TASK_RATE_LIMITED')
    }
    const recent = lastHour(store, earlier)
    if (recent.filter((one) => one.targetKey === targetKey).length >= perTargetHourly) {
      throw limited('此平台的 AI 兜底次数已用完', 'AI_ASSIST_TARGET_RATE_LIMITED')
    }
    const decision = assistance.decide(payload)
    const calledAt = store.now().getTime()
    assistance.calls.push({ channel, targetKey, taskId, verdict: decision.verdict, calledAt })
    return c.json(decision)
  })

  return app
}

export function lastHour(store: Store, calls: AssistCall[]): AssistCall[] {
  return calls.filter(({ calledAt }) => calledAt > store.now().getTime() - HOUR_MS)
}

export function isEnabled(policy: AssistPolicy, probing: boolean, targetKey: string): boolean {
  return probing
    ? policy.probeEnabled && !policy.probeDisabledTargets.includes(targetKey)
    : policy.enabled && !policy.disabledTargets.includes(targetKey)
}
