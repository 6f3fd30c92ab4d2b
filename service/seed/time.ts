import type { Store } from '../store.ts'

const MINUTE_MS = 60 * 1000
const DAY_MS = 24 * 60 * MINUTE_MS

/** Times lie around the start of the service, so that the demo never grows old. */
export function minutesAgo(store: Store, minutes: number): string {
  return new Date(store.now().getTime() - minutes * MINUTE_MS).toISOString()
}

export function daysAgo(store: Store, days: number): string {
  return new Date(store.now().getTime() - days * DAY_MS).toISOString()
}

export function inDays(store: Store, days: number): string {
  return daysAgo(store, -days)
}
