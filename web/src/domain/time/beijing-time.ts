import { DAY_MS, HOUR_MS } from './durations.ts'

const BEIJING_OFFSET_MS = 8 * HOUR_MS

/** A time as people in China read it, wherever this computer is. Empty when it is none. */
export function formatBeijingTime(
  time: unknown,
  form: 'full' | 'seconds' | 'short' = 'full',
): string {
  const instant = typeof time === 'string' ? Date.parse(time.trim()) : NaN
  if (Number.isNaN(instant)) return ''
  // China has kept no summer time since 1991, so the fixed offset is exact for all that we show.
  const [date = '', clock = ''] = new Date(instant + BEIJING_OFFSET_MS).toISOString().split('T')
  if (form === 'short') return `${date.slice(5)} ${clock.slice(0, 5)}`
  return `${date} ${clock.slice(0, form === 'seconds' ? 8 : 5)}`
}

/** As zh-CN writes a time, "2026/3/1 08:00:00", wherever the reader is. Empty when it is none. */
export function beijingTime(time: string | number): string {
  const instant = new Date(time)
  if (Number.isNaN(instant.getTime())) return ''
  return instant.toLocaleString('zh-CN', { timeZone: 'Asia/Shanghai', hourCycle: 'h23' })
}

/** A calendar day in Beijing as YYYY-MM-DD, counted from today. */
export function beijingDay(daysFromToday = 0, now = Date.now()): string {
  return new Date(now + BEIJING_OFFSET_MS + daysFromToday * DAY_MS).toISOString().slice(0, 10)
}

/** As lists show a time: "今天 09:12", "昨天 19:04", "03-12 12:00", with the year when it is another. */
export function formatRecentBeijingTime(time: unknown, now = Date.now()): string {
  const full = formatBeijingTime(time)
  const { day, clock } = beijingFields(time)
  const today = beijingDay(0, now)
  if (day === today) return `今天 ${clock}`
  if (day === beijingDay(-1, now)) return `昨天 ${clock}`
  return day.slice(0, 4) === today.slice(0, 4) ? full.slice(5) : full
}

/** What a date field and a time field show for a time. Both are empty when it is none. */
export function beijingFields(time: unknown): { day: string; clock: string } {
  const [day = '', clock = ''] = formatBeijingTime(time).split(' ')
  return { day, clock }
}

/**
 * The way back: the ISO time of a day (YYYY-MM-DD) and a clock (HH:mm, or with seconds) in Beijing.
 * Nothing for a field left empty or a day that doesn't exist.
 */
export function fromBeijingFields(day: string, clock = '00:00'): string | undefined {
  const instant = new Date(`${day}T${clock}+08:00`)
  if (Number.isNaN(instant.getTime())) return undefined
  const time = instant.toISOString()
  // The 30th of February would otherwise pass as a day in March.
  return beijingFields(time).day === day ? time : undefined
}
