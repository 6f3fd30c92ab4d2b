/** Platforms write Beijing time, wherever this computer stands. Texts here have no white space. */

export const DAY_MS = 24 * 60 * 60 * 1000

// China has kept no summer time since 1991, so the fixed offset is exact.
const OFFSET_MS = 8 * 60 * 60 * 1000

/** 2025-05-2010:00, with or without seconds. */
export const DATED_TIME = /^20\d\d-\d\d-\d\d\d\d:\d\d(?::\d\d)?$/u
/** 今天10:00, which midnight turns into 昨天10:00. */
export const RECENT_TIME = /^[今昨]天\d\d:\d\d$/u
/** 05-2010:00 */
export const SHORT_TIME = /^\d\d-\d\d\d\d:\d\d$/u

const ANY_TIME = /^([今昨]天|(?:20\d\d-)?\d\d-\d\d)(\d\d:\d\d(?::\d\d)?)$/u

/**
 * When a date without a year belongs to last year: once it would lie more than a day ahead of now,
 * or as soon as its month and day come after today's.
 */
export type YearRule = 'a-day-ahead' | 'after-today'

/**
 * The instant of a date, "今天" or "昨天" that is followed by a time of day. A month and day alone are read
 * only with a rule for their year. What no calendar has, such as 30 February, gives nothing.
 */
export function readBeijingTime(text: string, now: number, rule?: YearRule): number | undefined {
  const [, day, time] = ANY_TIME.exec(text) ?? []
  if (!day || !time) return undefined
  if (DATED_TIME.test(text)) return exactInstant(day, time)
  if (!Number.isFinite(now)) return undefined
  const today = beijingDay(now)
  if (day === '今天') return exactInstant(today, time)
  if (day === '昨天') return exactInstant(beijingDay(now - DAY_MS), time)
  if (!rule) return undefined
  const year = Number(today.slice(0, 4))
  const isLastYear =
    rule === 'after-today' ? day > today.slice(5) : instant(`${year}-${day}`, time) > now + DAY_MS
  return exactInstant(`${isLastYear ? year - 1 : year}-${day}`, time)
}

/** The calendar day in Beijing, as YYYY-MM-DD. */
export function beijingDay(instantMs: number): string {
  return beijingDigits(instantMs).slice(0, 10)
}

function exactInstant(date: string, time: string): number | undefined {
  const read = instant(date, time)
  // The parser rolls a day that doesn't exist over into the next month.
  const formatsBack = Number.isFinite(read) && beijingDigits(read).startsWith(`${date}T${time}`)
  return formatsBack ? read : undefined
}

function instant(date: string, time: string): number {
  return Date.parse(`${date}T${time}+08:00`)
}

/** What a clock in Beijing shows, as YYYY-MM-DDTHH:mm:ss and more. */
export function beijingDigits(instantMs: number): string {
  return new Date(instantMs + OFFSET_MS).toISOString()
}
