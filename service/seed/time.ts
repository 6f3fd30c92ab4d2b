import type { Store } from '../store.ts'
import { DAY_MS, MINUTE_MS } from '../support/durations.ts'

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
