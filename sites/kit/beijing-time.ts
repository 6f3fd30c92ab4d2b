const DAY_MS = 24 * 60 * 60 * 1000
const OFFSET_MS = 8 * 60 * 60 * 1000

/** As the platforms write an instant, wherever their visitor is: "2026-03-01 08:05:09". */
export function beijingTime(instant: Date | number): string {
  return new Date(Number(instant) + OFFSET_MS).toISOString().slice(0, 19).replace('T', ' ')
}

/** The same without the seconds. */
export function beijingMinute(instant: Date): string {
  return beijingTime(instant).slice(0, 16)
}

export function beijingDay(instantMs: number, daysAgo = 0): string {
  return beijingTime(instantMs - daysAgo * DAY_MS).slice(0, 10)
}
