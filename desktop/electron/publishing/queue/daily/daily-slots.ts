import type { DailySchedule } from '#bridge/publishing-queue.ts'

export const DAY_MS = 24 * 60 * 60 * 1000
/** China has kept no summer time since 1991, so the fixed offset is exact. */
const BEIJING_OFFSET_MS = 8 * 60 * 60 * 1000

/** When the slots begin in Beijing. Each lasts until the next, and the last until midnight. */
export const DAILY_SLOTS = ['08:00', '12:00', '19:00'] as const

/** One slot of one day. */
export interface DailyWindow {
  day: string
  slot: (typeof DAILY_SLOTS)[number]
}

/** The calendar day in Beijing, as YYYY-MM-DD. */
export function beijingDay(now: number): string {
  return beijingClock(now).slice(0, 10)
}

/** Nothing at night, and before the schedule's first day. */
export function dailyWindow({ startDate }: DailySchedule, now: number): DailyWindow | undefined {
  const day = beijingDay(now)
  const time = beijingClock(now).slice(11, 16)
  const slot = DAILY_SLOTS.findLast((start) => start <= time)
  return slot && day >= startDate ? { day, slot } : undefined
}

export function isSameWindow(one: DailyWindow, other: DailyWindow | undefined): boolean {
  return one.day === other?.day && one.slot === other.slot
}

function beijingClock(now: number): string {
  return new Date(now + BEIJING_OFFSET_MS).toISOString()
}
