import { isRecord } from '#bridge/shapes.ts'
import { asObject, isNumber, listFromReply, nameList, numberOr, text, textOr } from '../readers.ts'

/** Questions of a monitoring task that are asked again every so many days. */
export interface QueryPlan {
  id: string
  scheduleId: string
  taskId: string
  name: string
  questionIds: string[]
  questionCount: number
  engines: string[]
  intervalDays: number
  totalRuns: number
  runsCompleted: number
  firstRunAt: string
  nextRunAt: string
  /** The time of day in `timeZone`. */
  time: string
  timeZone: string
  /** The price of one answer that the user agreed to. */
  unitCost: number | null
  totalCharged: number | null
  /** The price has risen above it, so the plan waits. */
  pricePaused: boolean
  status: string
  /** Sent back with every change, which is refused when the plan has moved on. */
  version: number
  createdAt: string
}

export function parseQueryPlan(value: unknown): QueryPlan | null {
  if (!isRecord(value) || !text(1)(value.id)) return null
  const questionIds = nameList(value.questionIds)
  return {
    id: value.id,
    scheduleId: textOr(value.scheduleId, ''),
    taskId: textOr(value.taskId, ''),
    name: textOr(value.name, ''),
    questionIds,
    questionCount: Math.trunc(numberOr(value.questionCount, questionIds.length)),
    engines: nameList(value.engines),
    intervalDays: Math.trunc(numberOr(value.intervalDays, 0)),
    totalRuns: Math.trunc(numberOr(value.totalRuns, 0)),
    runsCompleted: Math.trunc(numberOr(value.runsCompleted, 0)),
    firstRunAt: textOr(value.firstRunAt, ''),
    nextRunAt: textOr(value.nextRunAt, ''),
    time: textOr(value.time, ''),
    timeZone: textOr(value.timeZone, ''),
    unitCost: numberOr(value.unitCost, null),
    totalCharged: numberOr(value.totalCharged, numberOr(value.chargedTotal, null)),
    pricePaused: isRecord(value.pricePause),
    status: textOr(value.status, 'active'),
    version: Math.trunc(numberOr(value.version, 1)),
    createdAt: textOr(value.createdAt, ''),
  }
}

export interface QueryPlanList {
  plans: QueryPlan[]
  aggregate: QueryPlanAggregate
}

export interface QueryPlanAggregate {
  planCount: number
  /** A question of several plans counts once. */
  uniqueQuestionCount: number
  /** Runs that are done. */
  totalRuns: number
  totalCharged: number
}

export function parseQueryPlanList(reply: unknown): QueryPlanList {
  const members = asObject(reply)
  const plans = listFromReply(reply, ['plans', 'items'])
    .map(parseQueryPlan)
    .filter((plan) => plan !== null)
  const totals = [members.totals, members.aggregate, members.summary].find(isRecord)
  const sums = addUp(plans)
  return { plans, aggregate: totals ? readTotals(totals, sums) : sums }
}

function addUp(plans: readonly QueryPlan[]): QueryPlanAggregate {
  return {
    planCount: plans.length,
    uniqueQuestionCount: new Set(plans.flatMap(({ questionIds }) => questionIds)).size,
    totalRuns: plans.reduce((sum, { runsCompleted }) => sum + runsCompleted, 0),
    totalCharged: plans.reduce((sum, { totalCharged }) => sum + (totalCharged ?? 0), 0),
  }
}

/** The service counts plans that it doesn't list. Its totals have had several names. */
function readTotals(
  totals: Record<string, unknown>,
  fallback: QueryPlanAggregate,
): QueryPlanAggregate {
  const read = (member: keyof QueryPlanAggregate, ...names: string[]) =>
    Math.trunc(names.map((name) => totals[name]).find(isNumber) ?? fallback[member])
  return {
    planCount: read('planCount', 'planCount', 'totalPlans'),
    uniqueQuestionCount: read('uniqueQuestionCount', 'uniqueQuestionCount', 'questionCount'),
    totalRuns: read('totalRuns', 'totalRunsCompleted', 'totalRuns', 'totalExecutions'),
    totalCharged: read('totalCharged', 'totalSpent', 'totalCharged', 'totalCost'),
  }
}
