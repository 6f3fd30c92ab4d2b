import type { QueryPlanRequest } from '../../contracts/monitoring/query-plan-form.ts'
import { parseQueryPlan, parseQueryPlanList } from '../../contracts/monitoring/query-plans.ts'
import { call, path, write } from '../call.ts'
import { unwrap } from '../replies.ts'

interface QueryPlanChange {
  action: 'pause' | 'resume' | 'cancel'
  version: number
  /** The price that the user agreed to, if it has risen. */
  expectedUnitCost?: number
}

export const queryPlans = {
  queryPlans: () => call('GET', '/monitor/query-plans').then(parseQueryPlanList),
  createQueryPlan: (plan: QueryPlanRequest, idempotencyKey: string) =>
    write('POST', '/monitor/query-plans', { body: plan, idempotencyKey }, readPlan),
  changeQueryPlan: (planId: string, change: QueryPlanChange) =>
    write('PATCH', path`/monitor/query-plans/${planId}`, { body: change }, readPlan),
}

function readPlan(reply: unknown) {
  return parseQueryPlan(unwrap(reply, 'plan'))
}
