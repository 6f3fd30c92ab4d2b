const BEIJING_OFFSET_MS = 8 * 60 * 60 * 1000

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

/** A calendar day in Beijing as YYYY-MM-DD, counted from today. */
export function beijingDay(daysFromToday = 0, now = Date.now()): string {
  const day = 24 * 60 * 60 * 1000
  return new Date(now + BEIJING_OFFSET_MS + daysFromToday * day).toISOString().slice(0, 10)
}
