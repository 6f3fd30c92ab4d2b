import { isWhole } from '#bridge/shapes.ts'
import { DAY_MS } from '../../domain/time/durations.ts'
import { isTime } from '../readers.ts'

const MAX_DAYS = 365
/** Filling in the form takes its time. */
const PAST_TOLERANCE_MS = 60_000

/** What is wrong with a plan's rhythm; the empty text when nothing is. */
export function checkQueryPlanRuns(intervalDays: number, totalRuns: number): string {
  if (!isWhole(intervalDays, 1, MAX_DAYS)) return '查询间隔需为 1～365 天'
  if (!isWhole(totalRuns, 1)) return '查询次数至少为 1 次'
  const days = intervalDays * totalRuns
  return days > MAX_DAYS ? `间隔 × 次数 = ${days}，超过 365 上限` : ''
}

/** What is wrong with the time of the first run; the empty text when nothing is. */
export function checkQueryPlanFirstRun(value: string, now = Date.now()): string {
  if (!isTime(value)) return '请选择首次执行时间'
  const ahead = new Date(value).getTime() - now
  if (ahead < -PAST_TOLERANCE_MS) return '首次执行时间不能是过去'
  return ahead > 30 * DAY_MS ? '首次执行时间最晚为 30 天后' : ''
}

export interface QueryPlanRequest {
  taskId: string
  name: string
  questionIds: readonly string[]
  engines: readonly string[]
  time: string
  timeZone: string
  intervalDays: number
  totalRuns: number
  firstRunAt: string
  expectedUnitCost: number
}

/** The form has `firstRunAt` in the time of this computer. */
export function buildQueryPlanRequest(form: QueryPlanRequest): QueryPlanRequest {
  return {
    taskId: form.taskId,
    name: form.name.trim(),
    questionIds: form.questionIds,
    engines: form.engines,
    time: form.time,
    timeZone: form.timeZone,
    intervalDays: form.intervalDays,
    totalRuns: form.totalRuns,
    firstRunAt: new Date(form.firstRunAt).toISOString(),
    expectedUnitCost: form.expectedUnitCost,
  }
}

/** The most that a plan can cost: only answers that come back are charged. */
export function queryPlanCost(questions: number, runs: number, unitCost: number): number {
  return questions * runs * unitCost
}
