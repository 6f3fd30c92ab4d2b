import { DAY_MS } from './durations.ts'

const OFFSET_MS = 8 * 60 * 60 * 1000

/** The calendar day in Beijing as YYYY-MM-DD, or one some days from it. */
export function beijingDay(time: string | Date, daysLater = 0): string {
  // China has kept no summer time since 1991, so the fixed offset is exact.
  const instant = new Date(time).getTime() + OFFSET_MS + daysLater * DAY_MS
  return new Date(instant).toISOString().slice(0, 10)
}

/** So many days in Beijing, the oldest first and today last. */
export function lastDays(now: Date, count: number): string[] {
  return Array.from({ length: count }, (_, index) => beijingDay(now, index + 1 - count))
}

/** The instant of a date and a time of day as users in China write them. */
export function fromBeijing(date: unknown, time: unknown): Date | undefined {
  if (!/^\d{4}-\d\d-\d\d \d\d:\d\d$/u.test(`${String(date)} ${String(time)}`)) return undefined
  const instant = new Date(`${String(date)}T${String(time)}:00+08:00`)
  // The parser reads 30 February as a day in March.
  const isReal = !Number.isNaN(instant.getTime()) && beijingDay(instant) === date
  return isReal ? instant : undefined
}
