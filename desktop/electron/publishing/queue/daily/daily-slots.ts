import type { DailySchedule } from '#bridge/publishing-queue.ts'
import { beijingDay, beijingDigits } from '../../../core/beijing-time.ts'

/** When the slots begin in Beijing. Each lasts until the next, and the last until midnight. */
export const DAILY_SLOTS = ['08:00', '12:00', '19:00'] as const

/** One slot of one day. */
export interface DailyWindow {
  day: string
  slot: (typeof DAILY_SLOTS)[number]
}

/** Nothing at night, and before the schedule's first day. */
export function dailyWindow({ startDate }: DailySchedule, now: number): DailyWindow | undefined {
  const day = beijingDay(now)
  const time = beijingDigits(now).slice(11, 16)
  const slot = DAILY_SLOTS.findLast((start) => start <= time)
  return slot && day >= startDate ? { day, slot } : undefined
}

export function isSameWindow(one: DailyWindow, other: DailyWindow | undefined): boolean {
  return one.day === other?.day && one.slot === other.slot
}
