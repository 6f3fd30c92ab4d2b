import { isPublishId } from '#bridge/identifiers.ts'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { hasOnlyKeys, isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { readIdentifier } from '../diagnostics/events/value-readers.ts'

/** The monitoring commands that the service may send, as clients announce them. */
export const MONITOR_CONTROL_KINDS = [
  'start-monitoring',
  'pause-monitoring',
  'resume-monitoring',
  'check-monitor-engines',
  'collect-monitor-scenes',
  'start-monitoring-queue',
  'recover-monitoring-result',
  'configure-monitoring-schedule',
  'refresh-monitoring-evidence',
] as const
export type MonitorControlKind = (typeof MONITOR_CONTROL_KINDS)[number]

const MONITOR_CONTROL_ENGINES = ENGINE_KEYS

type Members = Record<string, unknown>

export const isControlKind = oneOf(MONITOR_CONTROL_KINDS)
const isEngine = oneOf(MONITOR_CONTROL_ENGINES)

/**
 * The parameters of a command in their one normal form, so that a repeated command can be told from a
 * new one by comparing them. Also called for commands of other kinds, which take none.
 */
export function monitorControlInput(kind: string, value: unknown): Members | undefined {
  if (!isControlKind(kind) || kind === 'pause-monitoring' || kind === 'resume-monitoring') {
    demand(value === undefined)
    return undefined
  }
  switch (kind) {
    case 'recover-monitoring-result': {
      const { jobId, sceneId } = members(value, ['jobId', 'sceneId'])
      return { jobId: id(jobId), ...(sceneId !== undefined && { sceneId: id(sceneId) }) }
    }
    case 'refresh-monitoring-evidence': {
      const { jobId, runId, engines } = members(value, ['jobId', 'runId', 'engines'])
      return { jobId: id(jobId), runId: id(runId), engines: engineList(engines) }
    }
    case 'configure-monitoring-schedule': {
      const { jobId, schedule } = members(value, ['jobId', 'schedule'])
      return { jobId: id(jobId), schedule: scheduleInput(schedule) }
    }
    case 'check-monitor-engines':
    case 'collect-monitor-scenes':
      return value === undefined
        ? undefined
        : { engines: engineList(members(value, ['engines']).engines) }
    case 'start-monitoring-queue': {
      const { engines, jobIds } = members(value, ['engines', 'jobIds'])
      return { engines: engineList(engines), jobIds: distinct(jobIds, 100, id) }
    }
    case 'start-monitoring': {
      const { engines, jobId, retry = false } = members(value, ['engines', 'jobId', 'retry'])
      demand(typeof retry === 'boolean')
      return { engines: engineList(engines), jobId: id(jobId), retry }
    }
  }
}

/** Either switches a plan on or off, or makes a new one, which is always on. */
function scheduleInput(value: unknown): Members {
  const schedule = members(value, [
    'scheduleId',
    'enabled',
    'time',
    'timeZone',
    'questionIds',
    'engines',
    'catchUp',
  ])
  const { enabled, time, timeZone, catchUp } = schedule
  demand(typeof enabled === 'boolean')
  if ('scheduleId' in schedule) {
    demand(hasOnlyKeys(schedule, ['scheduleId', 'enabled']))
    return { scheduleId: id(schedule.scheduleId), enabled }
  }
  demand(enabled && catchUp === 'all')
  demand(typeof time === 'string' && /^(?:[01]\d|2[0-3]):[0-5]\d$/u.test(time))
  demand(isText(timeZone, 1, 80) && isTimeZone(timeZone))
  const questionIds = distinct(schedule.questionIds, 100, (item) => {
    demand(isPublishId(item))
    return item
  }).toSorted()
  return { enabled, time, timeZone, questionIds, engines: engineList(schedule.engines), catchUp }
}

function demand(condition: boolean): asserts condition {
  if (!condition) throw new Error('Invalid monitor command parameters')
}

function members(value: unknown, keys: readonly string[]): Members {
  demand(isRecord(value) && hasOnlyKeys(value, keys))
  return value
}

function id(value: unknown): string {
  const identifier = readIdentifier(value)
  demand(identifier !== undefined)
  return identifier
}

function distinct(value: unknown, limit: number, read: (item: unknown) => string): string[] {
  demand(Array.isArray(value) && value.length > 0 && value.length <= limit)
  const items = value.map(read)
  demand(new Set(items).size === items.length)
  return items
}

function engineList(value: unknown): EngineKey[] {
  const given = distinct(value, MONITOR_CONTROL_ENGINES.length, (item) => {
    demand(isEngine(item))
    return item
  })
  return MONITOR_CONTROL_ENGINES.filter((engine) => given.includes(engine))
}

function isTimeZone(name: string): boolean {
  try {
    Intl.DateTimeFormat('en', { timeZone: name })
    return true
  } catch {
    return false
  }
}
