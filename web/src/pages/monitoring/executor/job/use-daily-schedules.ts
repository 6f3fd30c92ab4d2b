import { useState } from 'react'
import type { MonitorFacet } from '#bridge/monitor-channel.ts'
import type { MonitorScheduleChange } from '#bridge/monitor-snapshots.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { mayHaveHappened } from '../../../../api/write-outcome.ts'
import { asFlag, asText, eachOf, lenient } from '../../../../contracts/lenient.ts'
import { asObject, listFromReply, nameList, readId } from '../../../../contracts/readers.ts'
import { isValidPrice } from '../../../../domain/prices.ts'
import { callFacet } from '../../../../session/bridge.ts'
import { useAction } from '../../../../ui/hooks/use-action.ts'
import { useResource } from '../../../../ui/hooks/use-resource.ts'
import { useListedCreation } from '../../shared/use-listed-creation.ts'
import type { DesktopJob } from '../desktop-job.ts'
import { NO_KEY } from '../use-executor-poll.ts'

export type DailySchedule = ReturnType<typeof readSchedule>

/** A change that costs money, with what the user is told before it is sent. */
export interface PricedChange {
  title: string
  change: MonitorScheduleChange
  unitCost: number
  questionCount: number
  engines: readonly string[]
}

const PRICE_REFUSALS = ['SCHEDULE_PRICE_CHANGED', 'SCHEDULE_PRICE_CONFIRMATION_REQUIRED']
const UNCONFIRMED = '计划保存结果尚未确认，请刷新计划核对'

/** The daily schedules of a job's task, and the changes to them. */
export function useDailySchedules(facet: MonitorFacet, token: string, job: DesktopJob) {
  const load = () => callFacet(facet.scheduleStatus(token, NO_KEY))
  const status = useResource(`schedules ${job.id}`, load, { failure: '无法读取定时计划' })
  const [pending, setPending] = useState<PricedChange>()
  const action = useAction([status])
  const create = useListedCreation(status.reload)
  const quoted = status.data?.unitCost
  const listOf = ({ schedules }: { schedules: unknown }) =>
    eachOf(readSchedule)(schedules).filter(({ taskId }) => taskId === job.taskId)

  const send = (change: MonitorScheduleChange) =>
    void action.run(UNCONFIRMED, async (step) => {
      const save = () => callFacet(facet.scheduleSave(token, NO_KEY, job.id, change))
      const settle = () => {
        setPending(undefined)
        status.reload()
      }
      try {
        if ('scheduleId' in change) await step(save)
        else {
          const list = () => load().then(listOf)
          const isLike = ({ time }: DailySchedule) => time === change.time
          const shown = status.data && listOf(status.data)
          await create(step, { content: change, send: save, list, shown, isLike })
        }
      } catch (failure) {
        // After any other refusal the price is still the one that was confirmed.
        if (mayHaveHappened(failure) || isAboutPrice(failure)) settle()
        throw failure
      }
      settle()
    })

  return {
    schedules: status.data ? listOf(status.data) : [],
    /** Unknown while it is read again. */
    unitCost: !status.locked && isValidPrice(quoted) ? quoted : undefined,
    pending,
    saving: action.busy,
    message: action.message,
    loadError: status.error,
    pause: (scheduleId: string) => send({ scheduleId, enabled: false }),
    propose: (proposal: PricedChange) => {
      action.dismiss()
      setPending(proposal)
    },
    confirm: ({ change, unitCost }: PricedChange) =>
      send({ ...change, expectedUnitCost: unitCost }),
    withdraw: () => setPending(undefined),
    refresh: () => {
      action.dismiss()
      status.reload()
    },
  }
}

function isAboutPrice(failure: unknown): boolean {
  return failure instanceof UserFacingError && PRICE_REFUSALS.includes(failure.code)
}

const readPricePause = lenient({
  reason: readId,
  previousUnitCost: readId,
  currentUnitCost: readId,
})

const readMembers = lenient({
  id: readId,
  taskId: readId,
  time: asText,
  timeZone: asText,
  nextDueAt: asText,
  enabled: asFlag,
  engines: nameList,
  pricePause: (value) => (value ? readPricePause(value) : undefined),
})

/** The host passes the service's schedules on unchecked. */
function readSchedule(value: unknown) {
  const { questionIds, blockedReason } = asObject(value)
  return {
    ...readMembers(value),
    questionCount: listFromReply(questionIds).length,
    isBlocked: Boolean(blockedReason),
  }
}
