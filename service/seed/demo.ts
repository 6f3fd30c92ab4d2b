import type { Store } from '../store.ts'
import { seedAccounts } from './accounts.ts'
import { seedAlbum } from './album.ts'
import { seedLogs } from './logs.ts'
import { seedPlatformAccounts } from './platform-accounts.ts'

/** The demo: "示例净水", a small maker of water purifiers, with everybody around it. */
export function seedDemo(store: Store): void {
  seedAccounts(store)
  seedAlbum(store)
  seedPlatformAccounts(store)
  seedLogs(store)
}
