import {
  checkQueryPlanFirstRun,
  checkQueryPlanRuns,
  type QueryPlanRequest,
} from '../../../contracts/monitoring/query-plan-form.ts'
import { HOUR_MS } from '../../../domain/time/durations.ts'
import { localClockTime, localTimeZone } from '../../../domain/time/local-time.ts'
import { MONITOR_ENGINES } from '../../../domain/monitor-engines.ts'

/** A plan as it is typed. The numbers are texts, so that their fields can be emptied. */
export interface QueryPlanDraft extends Omit<
  QueryPlanRequest,
  'intervalDays' | 'totalRuns' | 'expectedUnitCost'
> {
  intervalDays: string
  totalRuns: string
}

export function newQueryPlanDraft(): QueryPlanDraft {
  const inAnHour = new Date(Date.now() + HOUR_MS)
  return {
    taskId: '',
    name: '',
    questionIds: [],
    engines: MONITOR_ENGINES,
    time: '09:00',
    timeZone: localTimeZone(),
    intervalDays: '7',
    totalRuns: '4',
    firstRunAt: localClockTime(inAnHour).slice(0, 16),
  }
}

/** What is wrong with when and how often it runs; the empty text when nothing is. */
export function scheduleProblem({ intervalDays, totalRuns, firstRunAt }: QueryPlanDraft): string {
  return (
    checkQueryPlanRuns(Number(intervalDays), Number(totalRuns)) ||
    checkQueryPlanFirstRun(firstRunAt)
  )
}

export function isComplete(draft: QueryPlanDraft): boolean {
  const { taskId, name, time, questionIds, engines } = draft
  const required = [taskId, name.trim(), time, questionIds, engines]
  return required.every(({ length }) => length > 0) && scheduleProblem(draft) === ''
}
