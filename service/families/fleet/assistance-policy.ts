import { ENGINE_KEYS, PLATFORM_KEYS } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import { isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { describeWrite } from '../settings/write-log.ts'
import { isEnabled, lastHour, LIMITS, PROBE_LIMITS, type AssistCall } from '../desktop/ai-assist.ts'

const TARGETS = [
  ...PLATFORM_KEYS.map((targetKey) => ({ targetKey, channel: 'publishing' })),
  ...ENGINE_KEYS.map((targetKey) => ({ targetKey, channel: 'monitor' })),
]

/** The platform's switches for the model's help to desktops, with what that help has done so far. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/settings/desktop-ai-assist')

  const status = (platformId: string) => {
    const settings = store.modelSettings.get(platformId)
    return {
      ...breaker(store, false),
      probe: breaker(store, true),
      model: settings?.model ?? '',
      configured: settings !== undefined,
    }
  }

  app.get('/', (c) => c.json(status(caller(c, 'platform').id)))

  app.put('/', async (c) => {
    const operator = caller(c, 'platform')
    const { enabled, disabledTargets, probeEnabled, probeDisabledTargets } = await readBody(c)
    if (
      typeof enabled !== 'boolean' ||
      typeof probeEnabled !== 'boolean' ||
      !isList(disabledTargets, isName, 0, 100) ||
      !isList(probeDisabledTargets, isName, 0, 100)
    ) {
      throw new Refusal(400, '熔断配置格式无效')
    }
    store.assistance.policy = { enabled, disabledTargets, probeEnabled, probeDisabledTargets }
    describeWrite(c, { category: 'settings', action: '修改 AI 兜底熔断开关' })
    return c.json(status(operator.id))
  })

  return app
}

function breaker(store: Store, probing: boolean) {
  const { policy, rateLimited } = store.assistance
  const calls = store.assistance.calls.filter(({ channel }) => (channel === 'probe') === probing)
  return {
    enabled: probing ? policy.probeEnabled : policy.enabled,
    disabledTargets: probing ? policy.probeDisabledTargets : policy.disabledTargets,
    limits: probing ? PROBE_LIMITS : LIMITS,
    totals: { ...count(calls), rateLimitedCount: probing ? rateLimited.probes : rateLimited.tasks },
    targets: TARGETS.map(({ targetKey, channel }) => {
      const own = calls.filter((call) => call.targetKey === targetKey)
      return {
        targetKey,
        channel: probing ? undefined : channel,
        enabled: isEnabled(policy, probing, targetKey),
        hourlyCalls: lastHour(store, own).length,
        ...count(own),
      }
    }),
  }
}

function count(calls: AssistCall[]) {
  const withVerdict = (wanted: string) => calls.filter(({ verdict }) => verdict === wanted).length
  return {
    calls: calls.length,
    actCount: withVerdict('act'),
    classifyCount: withVerdict('classify'),
    hardWallCount: withVerdict('hard-wall'),
  }
}
