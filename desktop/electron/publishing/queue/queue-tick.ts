import { after } from '../../core/timers.ts'
import { publishFail } from '../publishing-error.ts'
import { dailyWindow } from './daily/daily-slots.ts'
import { chooseCandidate } from './publishing-queue-candidate.ts'
import { noteFailedTick, noteGoodTick, startJob } from './queue-job.ts'
import type { QueueOwnerState } from './queue-owner-state.ts'
import { backOff } from './queue-setbacks.ts'

/** Sets the timer of the next tick, unless one is set or in flight. */
export function armTick(state: QueueOwnerState, delayMs: number): void {
  if (state.services.pollMs === 0 || !mayTick(state) || state.flight || state.cancelTimer) return
  state.cancelTimer = after(delayMs, () => void tick(state))
}

/** One step of the queue: at most one task, or else the plans. Ticks never overlap, and never throw. */
export async function tick(state: QueueOwnerState): Promise<void> {
  state.disarm()
  if (!mayTick(state)) return
  state.flight ??= step(state).then((delayMs) => {
    state.flight = undefined
    armTick(state, delayMs)
  })
  await state.flight
}

function mayTick({ enabled, holds }: QueueOwnerState): boolean {
  return enabled && !holds.isUpdating() && !holds.hasSingleTask()
}

/** Answers how long to wait for the next one. */
async function step(state: QueueOwnerState): Promise<number> {
  const { services, context, revision } = state
  const { pollMs, plans, now } = services
  const { dailySchedule, imagePolicy } = state.options
  const assertRunning = (): void => {
    state.assertValid()
    if (state.revision !== revision) publishFail('QUEUE_STOPPED', '本机队列已停止')
  }
  const isBetweenSlots = dailySchedule && !dailyWindow(dailySchedule, now())
  state.dailyScheduleMessage = isBetweenSlots
    ? `早中晚限量从${dailySchedule.startDate}开始，每日08:00、12:00、19:00（北京时间）`
    : ''
  try {
    assertRunning()
    const candidate = await chooseCandidate(state)
    assertRunning()
    if (candidate) {
      await startJob(state, candidate, assertRunning)
      return pollMs
    }
    if (!isBetweenSlots && !state.executionBlock) {
      await plans.tick(context, { assertRunning, imagePolicy })
    }
    noteGoodTick(state)
  } catch (error) {
    noteFailedTick(state, error)
  }
  return backOff(pollMs, state.failures)
}
