import { beijingDay } from '../../../domain/time/beijing-time.ts'

/** The days of a week in Beijing from Monday to Sunday, counted in weeks from this one. */
export function calendarWeek(offset: number, now = Date.now()): string[] {
  const sinceMonday = (new Date(beijingDay(0, now)).getUTCDay() + 6) % 7
  return Array.from({ length: 7 }, (_, index) => beijingDay(7 * offset + index - sinceMonday, now))
}

export function weekHeading(days: readonly string[]): string {
  const [year, month, day] = days[0]!.split('-').map(Number)
  const [, lastMonth, lastDay] = days[6]!.split('-').map(Number)
  return `${year}年${month}月${day}日 — ${lastMonth}月${lastDay}日`
}
