import { isRecord } from '#bridge/shapes.ts'
import { asText, lenient, numberOrNull } from '../lenient.ts'
import { asObject, isNumber, listFromReply, nameList, numberOr, text, textOr } from '../readers.ts'

const wholeOr = (fallback: number) => (value: unknown) => Math.trunc(numberOr(value, fallback))

const readMembers = lenient({
  id: asText,
  scheduleId: asText,
  taskId: asText,
  name: asText,
  questionIds: nameList,
  engines: nameList,
  intervalDays: wholeOr(0),
  totalRuns: wholeOr(0),
  runsCompleted: wholeOr(0),
  firstRunAt: asText,
  nextRunAt: asText,
  /** The time of day in `timeZone`. */
  time: asText,
  timeZone: asText,
  /** The price of one answer that the user agreed to. */
  unitCost: numberOrNull,
  status: (value) => textOr(value, 'active'),
  /** Sent back with every change, which is refused when the plan has moved on. */
  version: wholeOr(1),
  createdAt: asText,
})

/** Questions of a monitoring task that are asked again every so many days. */
export type QueryPlan = NonNullable<ReturnType<typeof parseQueryPlan>>

export function parseQueryPlan(value: unknown) {
  if (!isRecord(value) || !text(1)(value.id)) return null
  const plan = readMembers(value)
  return {
    ...plan,
    questionCount: wholeOr(plan.questionIds.length)(value.questionCount),
    totalCharged: numberOr(value.totalCharged, numberOrNull(value.chargedTotal)),
    /** The price has risen above the one agreed to, so the plan waits. */
    pricePaused: isRecord(value.pricePause),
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
