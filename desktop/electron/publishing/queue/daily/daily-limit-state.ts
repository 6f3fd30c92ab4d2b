import { isPublishId, isSha256 } from '#bridge/identifiers.ts'
import { isCalendarDay } from '#bridge/publishing-requests.ts'
import { isWhole, oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { publishFail } from '../../publishing-error.ts'
import { DAILY_SLOTS, isSameWindow, type DailyWindow } from './daily-slots.ts'

/** The slots that an owner's accounts have used in the last days. */
export interface DailyLimitState {
  schema: 1
  /** Never moves back, so that setting the clock back frees no slot. Empty at first. */
  latestDay: string
  entries: UsedSlot[]
}

export interface UsedSlot extends DailyWindow, Submitter {
  /** The digest of the platform account. */
  binding: string
}

interface Submitter {
  taskId: string
  attempt: number
}

export const MAX_USED_SLOTS = 10_000

/** Whether the account may submit in the window. An attempt may go on in the slot that it has taken. */
export function canUse(
  { latestDay, entries }: DailyLimitState,
  window: DailyWindow,
  binding: string,
  submitter?: Submitter,
): boolean {
  if (window.day < latestDay) return false
  const used = entries.filter((entry) => entry.day === window.day && entry.binding === binding)
  const own = used.find(
    ({ taskId, attempt }) => taskId === submitter?.taskId && attempt === submitter.attempt,
  )
  return own ? isSameWindow(own, window) : !used.some((entry) => isSameWindow(entry, window))
}

export function parseDailyLimitState(value: unknown): DailyLimitState {
  const { schema, latestDay, entries } = membersOf(value)
  if (schema !== 1 || (latestDay !== '' && !isCalendarDay(latestDay))) failUnreadableLimits()
  if (!Array.isArray(entries) || entries.length > MAX_USED_SLOTS) failUnreadableLimits()
  const used = entries.map(parseUsedSlot)
  const distinct = new Set(used.map(({ day, slot, binding }) => `${day} ${slot} ${binding}`))
  if (distinct.size < used.length || used.some(({ day }) => day > latestDay)) failUnreadableLimits()
  return { schema, latestDay, entries: used }
}

export function failUnreadableLimits(): never {
  publishFail(
    'DAILY_PUBLISH_RECORD_UNREADABLE',
    '本机限量记录无法核对，已保留原文件并停止新的自动提交',
  )
}

function parseUsedSlot(value: unknown): UsedSlot {
  const { day, slot, binding, taskId, attempt } = membersOf(value)
  const isSlot = isCalendarDay(day) && oneOf(DAILY_SLOTS)(slot) && isSha256(binding)
  if (!isSlot || !isPublishId(taskId) || !isWhole(attempt, 1)) failUnreadableLimits()
  return { day, slot, binding, taskId, attempt }
}
