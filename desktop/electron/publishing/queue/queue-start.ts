import type { DailySchedule } from '#bridge/publishing-queue.ts'
import { publishingQueueOptions, type PublishingQueueOptions } from '#bridge/publishing-requests.ts'
import { beijingDay, DAY_MS } from '../../core/beijing-time.ts'
import { publishFail } from '../publishing-error.ts'
import type { QueueOwnerState } from './queue-owner-state.ts'
import { QueueSetbacks } from './queue-setbacks.ts'

/** Saves the opt-in and then enables the queue. One that runs already stays as it is. */
export async function startQueue(
  state: QueueOwnerState,
  given: PublishingQueueOptions | undefined,
  assertAllowed: () => void,
): Promise<void> {
  const { halts } = state
  const selected = selectOptions(state.options, given)
  if (selected?.dailySchedule) await checkSchedule(state, selected.dailySchedule)
  state.assertValid()
  assertAllowed()
  // A stop that came while the schedule was checked is the user's last word.
  if (state.enabled || state.halts !== halts) return
  if (state.isWorking) publishFail('QUEUE_STOPPING', '当前任务正在停止，请稍后启动队列')

  state.revision += 1
  const { revision } = state
  state.error = ''
  await state.save(true, selected)
  try {
    assertAllowed()
  } catch (error) {
    if (state.revision === revision) await state.save(false, state.options)
    throw error
  }
  state.assertValid()
  if (state.revision !== revision) return
  state.options = selected ?? publishingQueueOptions()
  state.enabled = true
  state.setbacks = new QueueSetbacks()
  state.failures = 0
}

/** A saved schedule ends only when it is set to null, so that a remote start can't lift the limits. */
function selectOptions(
  saved: PublishingQueueOptions,
  given: PublishingQueueOptions | undefined,
): PublishingQueueOptions | undefined {
  if (!given) return saved.dailySchedule ? saved : undefined
  const { dailySchedule = saved.dailySchedule } = given
  return publishingQueueOptions({ ...given, dailySchedule })
}

async function checkSchedule(state: QueueOwnerState, { startDate }: DailySchedule): Promise<void> {
  const { dailyLimits, now } = state.services
  const isAhead = startDate > beijingDay(now()) && startDate <= beijingDay(now() + 365 * DAY_MS)
  if (!isAhead && startDate !== state.options.dailySchedule?.startDate) {
    publishFail(
      'INVALID_REQUEST',
      '新启用或修改的限量安排须从明天起生效，避免遗漏今天已经提交的文章',
    )
  }
  // An unreadable record would stop every submission: the user hears of it now.
  await dailyLimits.read(state.context)
}
