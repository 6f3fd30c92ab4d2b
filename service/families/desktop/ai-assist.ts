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

interface AssistCall {
  channel: string
  targetKey: string
  taskId: string
  verdict: unknown
  calledAt: number
}

export interface Assistance {
  policy: AssistPolicy
  calls: AssistCall[]
  /** Answers for the model. There is none here, so it knows nothing until a test says more. */
  decide: (payload: Record<string, unknown>) => Record<string, unknown>
}

const isChannel = oneOf(['publishing', 'monitor', 'probe'])
const HOUR_MS = 60 * 60 * 1000
const LIMITS = { perTask: 8, perTargetHourly: 60 }
const PROBE_LIMITS = { perTask: 6, perTargetHourly: 30 }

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
    const now = store.now().getTime()
    if (earlier.filter((one) => one.taskId === taskId).length >= perTask) {
      throw new Refusal(429, '本次任务的 AI 兜底次数已用完', 'AI_ASSIST_TASK_RATE_LIMITED')
    }
    const recent = earlier.filter(({ calledAt }) => calledAt > now - HOUR_MS)
    if (recent.filter((one) => one.targetKey === targetKey).length >= perTargetHourly) {
      throw new Refusal(429, '此平台的 AI 兜底次数已用完', 'AI_ASSIST_TARGET_RATE_LIMITED')
    }
    const decision = assistance.decide(payload)
    assistance.calls.push({ channel, targetKey, taskId, verdict: decision.verdict, calledAt: now })
    return c.json(decision)
  })

  return app
}

function isEnabled(policy: AssistPolicy, probing: boolean, targetKey: string): boolean {
  return probing
    ? policy.probeEnabled && !policy.probeDisabledTargets.includes(targetKey)
    : policy.enabled && !policy.disabledTargets.includes(targetKey)
}
