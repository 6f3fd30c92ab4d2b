import type { PlanView } from '#bridge/publishing-plans.ts'
import { isWhole } from '#bridge/shapes.ts'
import { ensure } from '../../../contracts/readers.ts'
import { beijingDay, fromBeijingFields } from '../../../domain/time/beijing-time.ts'
import { DAY_MS } from '../../../domain/time/durations.ts'

/** A time at which a plan is expected to pick articles. Nothing exists for it yet. */
export interface PlanOccurrence {
  key: string
  plan: PlanView
  day: string
  at: string
  overdue: boolean
}

/** One plan that can't be understood fails them all: half a forecast would pass for a whole one. */
export function projectPlanOccurrences(
  plans: readonly PlanView[],
  firstDay: string,
  lastDay: string,
  now = Date.now(),
): PlanOccurrence[] {
  const start = midnight(firstDay)
  const end = midnight(lastDay) + DAY_MS
  ensure(end > start && end - start <= 31 * DAY_MS && plans.length <= 20, '本机计划日历范围无效')
  const earliest = Math.max(start, midnight(beijingDay(0, now)))

  return plans
    .filter(isGoingOn)
    .flatMap((plan) =>
      roundsBetween(plan, earliest, end).map((instant) => {
        const at = new Date(instant).toISOString()
        return {
          key: `${plan.id}/${at}`,
          plan,
          day: beijingDay(0, instant),
          at,
          overdue: instant < now,
        }
      }),
    )
    .toSorted((a, b) => a.at.localeCompare(b.at) || a.key.localeCompare(b.key))
}

function isGoingOn({ enabled, hasPending, state, rounds, config }: PlanView): boolean {
  const isOver = state === 'expired' || state === 'completed' || rounds >= config.maxRounds
  return enabled && !hasPending && !isOver
}

function roundsBetween(
  { nextAt, rounds, members, config }: PlanView,
  from: number,
  until: number,
): number[] {
  const next = Date.parse(nextAt)
  const end = Math.min(until, Date.parse(config.endsAt))
  const hasCounts =
    isWhole(config.everyDays, 1, 90) && isWhole(rounds, 0) && isWhole(config.maxRounds, 0)
  ensure(!Number.isNaN(next + end) && hasCounts && members?.length > 0, '本机周期计划格式无法核对')

  const step = config.everyDays * DAY_MS
  const first = next + Math.max(0, Math.ceil((from - next) / step)) * step
  const instants = []
  for (let at = first; at < end && instants.length < config.maxRounds - rounds; at += step) {
    instants.push(at)
  }
  return instants
}

function midnight(day: string): number {
  return Date.parse(fromBeijingFields(day) ?? '')
}
