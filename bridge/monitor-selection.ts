import { ENGINE_KEYS, type EngineKey } from './platforms.ts'
import { hasOnlyKeys, isRecord, oneOf } from './shapes.ts'
import { UserFacingError } from './user-facing-error.ts'

/** The engines that a run asks, and which of them may be asked once more. */
export interface MonitorSelection {
  engines: EngineKey[]
  /** Those that failed. */
  retry: boolean
  /** Those that have answered. */
  repeat: boolean
}

export const isEngineKey = oneOf(ENGINE_KEYS)

/** A list of engines that names none twice. It may be empty. */
export function isEngineSet(value: unknown): value is EngineKey[] {
  return Array.isArray(value) && value.every(isEngineKey) && new Set(value).size === value.length
}

/** The engines come in the order of `allowed`, a job's own, or else by their text. */
export function monitorSelection(input: unknown, allowed?: readonly EngineKey[]): MonitorSelection {
  const isKnown = isRecord(input) && hasOnlyKeys(input, ['engines', 'retry', 'repeat'])
  const { engines, retry = false, repeat = false } = isKnown ? input : {}
  if (
    !isEngineSet(engines) ||
    engines.length === 0 ||
    (allowed && engines.some((engine) => !allowed.includes(engine))) ||
    typeof retry !== 'boolean' ||
    typeof repeat !== 'boolean'
  ) {
    throw new UserFacingError('MONITOR_SELECTION_INVALID', '请选择当前任务中有效的 AI 引擎')
  }
  const ordered = allowed?.filter((engine) => engines.includes(engine)) ?? engines.toSorted()
  return { engines: ordered, retry, repeat }
}
