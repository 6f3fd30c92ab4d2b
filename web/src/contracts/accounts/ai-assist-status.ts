import { asCount, asFlag, asText, lenient, lenientList } from '../lenient.ts'
import { nameList } from '../readers.ts'

const HITS = { actCount: asCount, classifyCount: asCount, calls: asCount }

/** Publishing and monitoring share one circuit breaker; probes have another. */
const BREAKER = {
  enabled: asFlag,
  disabledTargets: nameList,
  limits: lenient({ perTask: asCount, perTargetHourly: asCount }),
  totals: lenient({ ...HITS, hardWallCount: asCount, rateLimitedCount: asCount }),
  targets: lenientList({
    ...HITS,
    targetKey: asText,
    channel: asText,
    enabled: asFlag,
    hourlyCalls: asCount,
  }),
}

export const readAiAssistStatus = lenient({
  ...BREAKER,
  model: asText,
  configured: asFlag,
  probe: lenient(BREAKER),
})

export type AiAssistStatus = ReturnType<typeof readAiAssistStatus>
export type AiAssistBreaker = AiAssistStatus['probe']
