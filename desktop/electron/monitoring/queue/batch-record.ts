import { isEngineSet, monitorSelection } from '#bridge/monitor-selection.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'

export const MAX_BATCH_JOBS = 1000
export const RUNNING_MESSAGE = '正在按队列执行提问词'
export const STOPPED_MESSAGE = '队列已停止，进度已保留'

export interface BatchJob {
  id: string
  engines: EngineKey[]
}

export interface JobEnd {
  status: 'done' | 'failed' | 'cancelled' | 'skipped'
  reason?: 'expired'
  /** Chosen engines that were not asked, mostly as they were signed out. They wait for the next batch. */
  leftOut?: EngineKey[]
}

/** The jobs that waited when the batch was started. Once saved it is never cut or reordered. */
export interface BatchRecord {
  schemaVersion: 1
  id: string
  keyHash: string
  phase: 'running' | 'paused' | 'done'
  jobs: BatchJob[]
  /** How many more were waiting than fit. */
  deferredJobs?: number
  finished: (JobEnd & { id: string })[]
  activeJobId: string
  message: string
  error: string
  errorCode?: string
  errorEngine?: EngineKey | ''
  selectionVersion?: 1
  selectedEngines?: EngineKey[]
  autoRecovery?: 1
  /** The user has stopped it: it never resumes by itself. */
  manualPaused?: boolean
  updatedAt?: string
}

const isPhase = oneOf(['running', 'paused', 'done'])
const isEnd = oneOf(['done', 'failed', 'cancelled', 'skipped'])

/** Kept whole, as the README says. */
export function parseBatchRecord(value: unknown, keyHash: string): BatchRecord {
  const stored = membersOf(value)
  if (stored.selectionVersion !== undefined) {
    if (stored.selectionVersion !== 1) engineFail('MONITOR_STORE_UNREADABLE', '本机队列版本无效')
    monitorSelection({ engines: stored.selectedEngines })
  }
  const { deferredJobs = 0, activeJobId } = stored
  const jobs = idsOf(stored.jobs, ({ engines }) => isEngineSet(engines) && engines.length > 0)
  const finished = idsOf(stored.finished, ({ id, status }) => isEnd(status) && !!jobs?.has(id))
  const isValid =
    stored.schemaVersion === 1 &&
    stored.keyHash === keyHash &&
    nativeId(stored.id) &&
    isPhase(stored.phase) &&
    isWhole(jobs?.size, 1, MAX_BATCH_JOBS) &&
    isWhole(deferredJobs, 0) &&
    (deferredJobs === 0 || jobs.size === MAX_BATCH_JOBS) &&
    finished !== undefined &&
    (!activeJobId || jobs.has(activeJobId))
  if (!isValid) engineFail('MONITOR_STORE_UNREADABLE', '本机队列记录无效，原文件已保留')
  return stored as unknown as BatchRecord
}

export function unfinishedJobs({ jobs, finished }: BatchRecord): BatchJob[] {
  const ended = new Set(finished.map(({ id }) => id))
  return jobs.filter(({ id }) => !ended.has(id))
}

/** The ids of a list whose rows all pass and name none twice. */
export function idsOf(
  list: unknown,
  passes: (row: Record<string, unknown>) => boolean = () => true,
): Set<unknown> | undefined {
  if (!Array.isArray(list) || !list.every(isRecord)) return undefined
  const ids = new Set(list.filter((row) => nativeId(row.id) && passes(row)).map(({ id }) => id))
  return ids.size === list.length ? ids : undefined
}
