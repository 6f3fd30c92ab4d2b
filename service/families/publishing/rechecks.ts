import type { PlatformKey } from '#bridge/platforms.ts'
import { DAY_MS } from '../../support/durations.ts'

/** Days after publication on which a post is looked up again. */
const RECHECK_DAYS = [7, 15, 30] as const

/** One look at whether a published post is still there. */
export interface Recheck {
  id: string
  taskId: string
  platformKey: PlatformKey
  node: (typeof RECHECK_DAYS)[number]
  plannedAt: string
  executedAt: string | null
  /** A computer reads the platform's own pages, the service only the public one. */
  channel: 'desktop-recheck' | 'server-fetch'
  status: 'pending' | 'claimed' | 'completed'
  state: 'alive' | 'gone' | 'unknown' | null
  detail: string | null
  evidence: Record<string, unknown>
}

interface Post {
  id: string
  platformKey: PlatformKey
}

/** The looks at a post that has just been published, all still to come. */
export function planRechecks({ id, platformKey }: Post, publishedAt: string) {
  const rechecks = RECHECK_DAYS.map((node): Recheck => ({
    id: crypto.randomUUID(),
    taskId: id,
    platformKey,
    node,
    plannedAt: new Date(Date.parse(publishedAt) + node * DAY_MS).toISOString(),
    executedAt: null,
    channel: 'desktop-recheck',
    status: 'pending',
    state: null,
    detail: null,
    evidence: {},
  }))
  return withSummary(rechecks)
}

/** The rechecks of a task, with the one that counts for each day. */
export function withSummary(rechecks: Recheck[]) {
  const weight = ({ status, channel }: Recheck) =>
    (status === 'completed' ? 2 : 0) + (channel === 'desktop-recheck' ? 1 : 0)
  const lightestFirst = rechecks.toSorted((a, b) => weight(a) - weight(b))
  return {
    rechecks,
    recheckSummary: Object.fromEntries(lightestFirst.map((recheck) => [recheck.node, recheck])),
  }
}
