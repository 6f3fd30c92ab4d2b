import type { Store } from '../store.ts'

/** When a record changes now. Clients tell its versions apart by it, so no two have the same. */
export function timeOfChange(store: Store, { updatedAt }: { updatedAt: string }): string {
  return new Date(Math.max(store.now().getTime(), Date.parse(updatedAt) + 1)).toISOString()
}
